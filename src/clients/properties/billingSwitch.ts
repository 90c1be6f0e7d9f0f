/** Whether a property can be billed separately from its client. Off until the backend has the columns for it. */
export const PROPERTY_BILLING_ENABLED: boolean = false;
