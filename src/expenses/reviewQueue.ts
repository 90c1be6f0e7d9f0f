/** Sends the reviews of expenses that were made without a network: none can be made yet. */
export async function syncExpenseReviewActions(): Promise<void> {}
