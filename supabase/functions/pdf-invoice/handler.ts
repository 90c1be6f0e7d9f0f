import type { Handler } from '../_shared/answer.ts';
import { viewUrlOf } from '../_shared/cards/links.ts';
import { serverClient } from '../_shared/clients.ts';
import { documentOf } from '../_shared/documents/document.ts';
import { fetchLogo } from '../_shared/documents/logo.ts';
import { asIfSent, recordsByToken } from '../_shared/documents/records.ts';
import { pdfOf } from './layout.ts';

/** Some 40 full pages. Anybody with the link can ask for them, again and again. */
const MOST_LETTERS = 100_000;

/**
 * Returns a document's PDF to anybody with its share token, `?t=`. `&dl=1` makes browsers save the file. With
 * `&mailed=1` a draft counts as sent, for the mail that sends it.
 */
export const handler: Handler = async (request, env) => {
  const { searchParams } = new URL(request.url);
  const token = searchParams.get('t')?.trim() ?? '';
  const server = serverClient(env);
  const records = await recordsByToken(server, token);
  if (!records) return new Response('This link is not valid.', { status: 404 });

  const document = documentOf(searchParams.get('mailed') === '1' ? asIfSent(records) : records);
  if (JSON.stringify(document).length > MOST_LETTERS) {
    return new Response(`This document is too long for a PDF. Read it at ${viewUrlOf(env, token)}`, {
      status: 413,
    });
  }
  const paper = ['US', 'CA'].includes(records.business.country ?? '') ? 'Letter' : 'A4';
  const logo = await fetchLogo(server, records.business);
  const bytes = await pdfOf(document, viewUrlOf(env, token), paper, logo);
  const file = `${document.name.replace(/[^\w-]+/g, '-')}.pdf`;
  return new Response(new Uint8Array(bytes), {
    headers: {
      'content-type': 'application/pdf',
      'content-disposition': `${searchParams.get('dl') === '1' ? 'attachment' : 'inline'}; filename="${file}"`,
      'cache-control': 'no-store',
      'x-robots-tag': 'noindex',
    },
  });
};
