/** Shows the PDF at this link, or fails. The backend isn't making PDFs yet, so none opens. */
export async function openInvoicePdf(_link: string): Promise<void> {
  throw new Error('There is no PDF to open');
}
