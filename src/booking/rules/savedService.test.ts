import { expect, test } from 'vitest';
import { aWizard } from '../../../tests/support/wizard';
import type { UserService } from '@/jobs/fields/services';
import type { SeasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import type { QuickAddProps, WizardState } from '../types';
import { onServiceSelected } from './savedService';

function choose(
  service: Partial<UserService>,
  state: Partial<WizardState> = {},
  props: Partial<QuickAddProps> = {},
) {
  const w = aWizard({ serviceName: 'Garden', duration: '30', ...state }, props);
  onServiceSelected(w, { service_name: 'Garden', is_one_off: false, ...service } as UserService);
  return w.store.get();
}

const ofMowing = { frequency: 'Weekly', defaultFrequency: 'Weekly' } as const;
const seasonalTerms = { start_date: '2026-03-02', frequency: 'Weekly' } as SeasonalQuoteTerms;
const acceptedSeason: Partial<QuickAddProps> = {
  initialQuote: { id: 'offer', items: [], status: 'sent', accepted_at: '2026-02-01', seasonalTerms },
};

test.each([
  ['a new booking takes it', {}, {}, { frequency: 'Monthly (4w)', isOneOff: false }],
  ['a chosen one stays', { frequency: 'Weekly' }, {}, { frequency: 'Weekly' }],
  ["it replaces the previous service's", ofMowing, {}, { frequency: 'Monthly (4w)' }],
  ['an accepted season keeps its own', ofMowing, acceptedSeason, { frequency: 'Weekly' }],
  [
    'more work has none',
    {},
    { extraForInvoice: { id: 'i', invoice_number: 1 } },
    { frequency: null, isOneOff: true },
  ],
] as const)("a service's frequency: %s", (_case, state, props, expected) => {
  const chosen = choose({ default_frequency: 'Monthly' }, state, props);
  expect(chosen).toMatchObject({ defaultFrequency: 'Monthly (4w)', ...expected });
});

test("a service's template becomes the lines, and their length", () => {
  const unit_line_items_template = [
    { description: 'Beds', quantity: 3, unit_price: 20, unit_duration: 15, unit: 'H', support_code: '01' },
    { unit_price: '12.5', total: 10, unit_duration: 5 },
    { description: 'Tip', quantity: 0, unit_price: 7, unit_duration: 99 },
    { description: 'Pruning', quantity: 0.5, unit_price: 90 },
  ];
  expect(choose({ unit_line_items_template })).toMatchObject({
    serviceName: 'Beds',
    duration: '50',
    lines: [
      { description: 'Beds', rate: 20, amount: 60, qty: 3, unit: 'H', support_code: '01', duration_min: 15 },
      { description: 'Garden', rate: 12.5, amount: 10, qty: null, unit: 'EA' },
      { amount: 7, qty: null },
      { rate: 90, amount: 45, qty: 0.5 },
    ],
  });
  expect(choose({ unit_line_items_template: [{ unit_price: 5 }] }).duration).toBe('30');
});

test('the breakdown of a service that bills by unit fills empty notes alone', () => {
  const service = { is_unit_billing: true, service_breakdown_notes: 'Weed, then mulch' };
  expect(choose(service).notes).toBe('Weed, then mulch');
  expect(choose(service, { notes: 'Dog' }).notes).toBe('Dog');
  expect(choose({ ...service, is_unit_billing: false }).notes).toBe('');
  expect(choose({ service_name: 'Mowing' }, choose(service)).notes).toBe('');
});
