import { Refusal } from './answer.ts';
import type { Server } from './clients.ts';

interface Limit {
  kind: string;
  subject: string;
  most: number;
  minutes: number;
  /** How many times this call counts. */
  times?: number;
  /** Tells the app that the limit is reached. */
  code?: string;
}

/**
 * Counts a call by `subject`, or refuses it if that would make more than `most` within `minutes`. Refused calls don't
 * count. Returns a function that takes this count back.
 */
export async function limit(
  server: Server,
  { kind, subject, most, minutes, times = 1, code = 'rate_limit' }: Limit,
): Promise<() => Promise<void>> {
  const hit = { p_kind: kind, p_subject: subject, p_most: most, p_minutes: minutes, p_times: times };
  const { data: id } = await server.rpc('count_hit', hit).throwOnError();
  if (!id) throw new Refusal(code);
  return async () => {
    await server.from('rate_hits').delete().eq('id', id).throwOnError();
  };
}

/** Limits what we store for `subject`: `most` is in kilobytes a day, for all members of a business together. */
export async function limitStored(
  server: Server,
  { kind, subject, most, stored }: Pick<Limit, 'kind' | 'subject' | 'most'> & { stored: object },
): Promise<void> {
  const p_kilobytes = Math.ceil(JSON.stringify(stored).length / 1024);
  const hit = { p_kind: kind, p_subject: subject, p_most: most, p_kilobytes };
  if (!(await server.rpc('count_stored', hit).throwOnError()).data) throw new Refusal('rate_limit');
}

/** The network address that the hosted service saw. */
export const ipAddressOf = (request: Request): string | null => request.headers.get('cf-connecting-ip');

/**
 * Identifies a caller without a session by network address. A whole crew, or a phone company's customers, may share
 * one. A home's billions of IPv6 addresses all begin with the same 56 bits.
 */
export function networkOf(request: Request): string {
  const address = ipAddressOf(request) ?? 'unknown';
  if (!address.includes(':')) return address;
  const [front = [], back = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const zeros = Array<string>(Math.max(0, 8 - front.length - back.length)).fill('0');
  const digits = [...front, ...zeros, ...back].map((group) => group.padStart(4, '0')).join('');
  return digits.slice(0, 56 / 4);
}
