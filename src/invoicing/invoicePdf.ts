import { links } from '@/platform/links';

/** Shows the PDF at this link in the phone's browser. Throws if that doesn't open. */
export const openInvoicePdf = (link: string): Promise<void> => links.open(link);
