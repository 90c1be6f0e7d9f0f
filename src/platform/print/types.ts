/**
 * Prints HTML to a PDF file of this name, and opens the share sheet for it. A browser opens its print dialog instead.
 * "unprintable": this build of the app can't print.
 */
export type SharePdf = (name: string, html: string) => Promise<'shared' | 'unavailable' | 'unprintable'>;
