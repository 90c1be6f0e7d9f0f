// What the unsubscribe page and the function tell each other.

export interface UnsubscribeRequest {
  /** "read" changes nothing. "start" takes "stop" back. */
  action: 'read' | 'stop' | 'start';
  token: string;
}

export interface UnsubscribeAnswer {
  success: true;
  /** Null for a link that leads to no business, or to one that was deleted. */
  found: { business: string; logo: string | null; email: string; isUnsubscribed: boolean } | null;
}
