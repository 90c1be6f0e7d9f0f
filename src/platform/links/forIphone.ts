/** With "?body=", an iPhone may open an empty text message. */
export const forIphone = (url: string): string => url.replace(/^(sms:[^?]*)\?body=/, '$1&body=');
