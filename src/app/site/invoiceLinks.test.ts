import { expect, test, vi } from 'vitest';
import { buildSettings } from '@/core/buildSettings';
import { buildInvoiceDownloadUrl, buildPdfInvoiceUrl, getInvoiceDownloadUrl } from './invoiceLinks';

test('a token is trimmed and encoded, and what is no text gives no link', () => {
  vi.spyOn(buildSettings, 'siteUrl').mockReturnValue('https://site.test');
  expect(buildInvoiceDownloadUrl(' a/b+c ')).toBe('https://site.test/invoice?t=a%2Fb%2Bc&dl=1');
  expect(buildPdfInvoiceUrl('a', 'https://au.test//')).toBe('https://au.test/functions/v1/pdf-invoice?t=a');
  expect([' ', 42, null].map(buildInvoiceDownloadUrl)).toEqual([null, null, null]);
});

test('without a token the stored link is downloaded, if it is an address', () => {
  expect(getInvoiceDownloadUrl({ short_view_url: 'https://s.test/x?dl=0&a=b' })).toBe(
    'https://s.test/x?dl=1&a=b',
  );
  expect(getInvoiceDownloadUrl({ short_view_url: '/x' })).toBeNull();
});
