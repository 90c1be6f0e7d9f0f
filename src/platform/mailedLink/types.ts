/**
 * What a link in a mail brought to the page that it opened, such as "#access_token=…&type=recovery": once,
 * as it is taken out of the browser's address and history.
 */
export type TakeMailedLink = () => string | null;
