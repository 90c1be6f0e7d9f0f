import { z } from 'zod';
import { callFunctionDirectly, readAccessToken } from '@/core/backend/directCall';
import { abortAfter } from '@/core/net';
import { t } from '@/i18n/messages';
import type { ImportRequest } from '../../../supabase/functions/import-clients/wire';

/** As received; `replies.ts` parses it. */
export type ImportReply = Record<string, unknown>;

/** The service answered, but not with success. */
export class ImportCallError extends Error {
  code?: string;
  body: ImportReply;

  constructor(body: ImportReply, status: number) {
    const { error, code } = body;
    super(typeof error === 'string' && error ? error : t('clients.importServiceError', { status }));
    if (typeof code === 'string') this.code = code;
    this.body = body;
  }
}

/** Doesn't use the backend client, as its time limits are too short for reading photos. Throws after `limitMs`. */
export async function callImport(body: ImportRequest, limitMs: number): Promise<ImportReply> {
  const token = await readAccessToken(new Error(t('clients.importSignedOut')));
  const { signal, clear } = abortAfter(limitMs);
  try {
    const response = await callFunctionDirectly('import-clients', token, body, signal);
    const reply = parseReply(await response.text());
    if (!response.ok || reply.success !== true) throw new ImportCallError(reply, response.status);
    return reply;
  } finally {
    clear();
  }
}

function parseReply(text: string): ImportReply {
  try {
    return z.record(z.string(), z.unknown()).parse(JSON.parse(text));
  } catch {
    return {};
  }
}
