import { expect, test } from 'vitest';
import { quoteMetaWithTerms, readQuoteTermsMeta } from './quoteTerms';

test("a quote's terms stand beside its season, and are read strictly", () => {
  const terms = { terms_text: 'Net 7', terms_pdf_path: null, require_signature: true };
  const meta = quoteMetaWithTerms({ type: 'seasonal', terms_text: 'Old' }, terms);
  expect(meta).toEqual({ type: 'seasonal', ...terms });
  expect(readQuoteTermsMeta(meta)).toEqual(terms);
  expect(quoteMetaWithTerms(['a'], terms)).toEqual(terms);
  for (const odd of [null, ['a'], { terms_text: 5, require_signature: 'true' }]) {
    expect(readQuoteTermsMeta(odd)).toEqual({
      terms_text: null,
      terms_pdf_path: null,
      require_signature: false,
    });
  }
});
