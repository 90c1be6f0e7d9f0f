/** Whether the backend sends texts to clients, for the businesses that may use it. */
export const SERVER_SMS_ENABLED: boolean = true;

interface TextsNeedingYou {
  /** Unread. */
  replies: number;
  /** Not delivered, and nobody has seen it. */
  failed: number;
  /** When all of them are of one client. */
  clientId: string | null;
}

/** Null while unknown: the backend takes no texts yet. */
export const countSmsNeedsYou = async (_businessId: string): Promise<TextsNeedingYou | null> => null;
