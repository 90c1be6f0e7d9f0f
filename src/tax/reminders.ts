// The phone doesn't remind of tax dates yet, so there is nothing to plan or to cancel.

interface Member {
  businessId: string | null;
  userId: string;
  country: string | null;
  tzid: string | null;
  /** Reminders are for who runs the business. */
  allowed: boolean;
}

export async function syncTaxRemindersOnStart(_member: Member): Promise<void> {}

export async function cancelAllTaxReminders(): Promise<void> {}
