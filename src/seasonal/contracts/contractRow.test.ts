import { expect, test } from 'vitest';
import { aContract, aSeasonalPlan } from '../../../tests/support/records';
import { termsFromPlan } from '../../../supabase/functions/_shared/contracts/terms';
import {
  buildContractViewUrl,
  type Contract,
  contractDisplayState,
  contractForPlan,
  contractPlanMismatches,
  toContractRow,
} from './contractRow';

const read = (fields: object = {}): Contract =>
  toContractRow({ ...aContract({ client_id: 'c' }), ...fields })!;

test.each([
  ['no id', { id: null }],
  ['a status of tomorrow', { status: 'archived' }],
  ['a source of tomorrow', { source: 'scan' }],
])('a row with %s is no contract', (_case, fields) => {
  expect(toContractRow({ ...aContract({ client_id: 'c' }), ...fields })).toBeNull();
});

test('an odd column counts as empty and leaves the others', () => {
  const odd = { title: 7, terms: [], rendered: { title: 'Half' }, send_count: null, cancelled_by: 'server' };
  const empty = { title: '', terms: null, rendered: null, send_count: 0, cancelled_by: null };
  expect(read({ ...odd, signed_name: 'Ada Fern' })).toMatchObject({ ...empty, signed_name: 'Ada Fern' });
});

const AT = '2026-03-05T10:00:00+00:00';

test.each([
  ['draft', {}],
  ['ready', { status: 'sent' }],
  ['sent', { status: 'sent', sent_at: AT }],
  ['viewed', { status: 'sent', viewed_at: AT }],
  ['signed', { status: 'signed', viewed_at: AT, signed_at: AT }],
  ['client_cancelled', { status: 'cancelled', cancelled_by: 'client', signed_at: AT }],
  ['ended', { status: 'cancelled', cancelled_by: 'operator', signed_at: AT }],
  ['withdrawn', { status: 'cancelled', cancelled_by: 'operator', viewed_at: AT }],
])('shows as %s', (state, fields) => expect(contractDisplayState(read(fields))).toBe(state));

test('a plan has the contract that binds most, then the one that changed last', () => {
  const plan = aSeasonalPlan({ client_id: 'c', id: 'plan', origin_quote_id: 'offer' });
  const of = (id: string, fields: object) => read({ id, seasonal_plan_id: 'plan', ...fields });
  const draft = of('draft', { created_at: '2026-06-01' });
  // It was signed with the offer, before there was a plan.
  const signed = read({ id: 'signed', origin_quote_id: 'offer', status: 'signed', signed_at: '2026-02-01' });
  const sent = of('sent', { status: 'sent', created_at: '2026-05-01' });
  const ended = of('ended', { status: 'cancelled', signed_at: '2026-01-01', cancelled_at: '2026-01-02' });
  const withdrawn = of('withdrawn', { status: 'cancelled', cancelled_at: '2026-03-01' });
  const withdrawnLater = of('later', { status: 'cancelled', cancelled_at: '2026-04-01' });
  const elsewhere = read({ status: 'signed', seasonal_plan_id: 'other', origin_quote_id: 'offer' });

  const ranked = [signed, sent, draft, ended, withdrawnLater, withdrawn];
  ranked.forEach((best, place) => {
    const others = ranked.slice(place).reverse();
    expect(contractForPlan([elsewhere, ...others], plan)?.id).toBe(best.id);
  });
  expect(contractForPlan([elsewhere, read()], plan)).toBeNull();
  expect(contractForPlan([read()], { ...plan, origin_quote_id: null })).toBeNull();
});

test("a template's terms are held against a plan, and what an own PDF says isn't known", () => {
  const plan = aSeasonalPlan({ client_id: 'c' });
  const terms = { ...termsFromPlan(plan), template: 'us_service_v1', serviceDescription: 'Lawn mowing' };
  const mismatches = (fields: object) => contractPlanMismatches(read({ terms, ...fields }), plan);
  expect(mismatches({})).toEqual([]);
  expect(mismatches({ terms: { ...terms, priceCents: 1, totalPriceCents: 1 } })).toEqual(['price']);
  expect(mismatches({ terms: null })).toEqual(['unreadable']);
  expect(mismatches({ source: 'upload', terms: { template: 'upload' } })).toEqual([]);
});

test('a token without text gives no link', () => {
  expect([' ', null, 7].map(buildContractViewUrl)).toEqual([null, null, null]);
  expect(buildContractViewUrl(' a/b+c ')).toMatch(/\/contract\?t=a%2Fb%2Bc$/);
});
