/**
 * Prints a page of HTML to a PDF file of this name, and hands it on. A browser opens its print dialog instead,
 * which can keep the page as a file. "unprintable": this build of the app can't print.
 */
export type SharePdf = (name: string, html: string) => Promise<'shared' | 'unavailable' | 'unprintable'>;
