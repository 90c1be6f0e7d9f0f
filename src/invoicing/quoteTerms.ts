import type { Json } from '@/core/database';
import { fieldsOf } from '@/core/json';

/** Whether businesses can add terms to their quotes. Not offered yet. */
export const QUOTE_TERMS_CLIENT_READY: boolean = false;

export type QuoteTermsMeta = {
  terms_text: string | null;
  terms_pdf_path: string | null;
  require_signature: boolean;
};

type Meta = Record<string, Json | undefined>;

export function readQuoteTermsMeta(meta: Json | undefined): QuoteTermsMeta {
  const { terms_text, terms_pdf_path, require_signature } = fieldsOf(meta);
  return {
    terms_text: typeof terms_text === 'string' ? terms_text : null,
    terms_pdf_path: typeof terms_pdf_path === 'string' ? terms_pdf_path : null,
    require_signature: require_signature === true,
  };
}

export const quoteMetaWithTerms = (meta: Json | undefined, terms: Partial<QuoteTermsMeta>): Meta => ({
  ...fieldsOf(meta),
  ...terms,
});
