/** How an invoice or a quote reaches the client. "both" is e-mail and text, "share" a link handed to any app. */
export type SendChannel = 'sms' | 'email' | 'both' | 'share';
