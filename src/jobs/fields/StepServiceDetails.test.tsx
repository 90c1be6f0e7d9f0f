import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { type ComponentProps, useLayoutEffect, useState } from 'react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedBusinessId, setCachedCountry, setCachedRole } from '@/core/identity';
import type { LineItem } from '@/invoicing/lines/lineItems';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../tests/support/records.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { StepServiceDetails } from './StepServiceDetails';

const backend = freshBackend();
const { owner } = people;
const rae = aClient({ name: 'Rae Moss' });
const aQuote = (invoice_number: number, description: string, fields = {}) =>
  anInvoice({
    type: 'quote',
    client_id: rae.id,
    invoice_number,
    total_amount: 80,
    items: [
      { description, price: '60' },
      { description: 'Green waste', price: '20' },
    ],
    ...fields,
  });
const accepted = aQuote(1001, 'Hedging', { accepted_at: '2025-01-07T00:00:00Z' });
const done = aQuote(1005, 'House wash', { accepted_at: '2024-01-07T00:00:00Z' });
const booked = aQuote(1006, 'Roof wash', {
  accepted_at: '2025-01-07T00:00:00Z',
  quote_meta: { property_id: 'shop' },
});

const onNext = vi.fn();
const onQuoteSelected = vi.fn();
const onServiceSelected = vi.fn();
const told = vi.fn();
/** The host's present values. */
let booking: { service: string; duration: string; lines: LineItem[] };

function Host(props: Partial<ComponentProps<typeof StepServiceDetails>>) {
  const [service, setService] = useState(props.serviceName ?? '');
  const [duration, setDuration] = useState(props.duration ?? '');
  const [lines, setLines] = useState([...(props.lines ?? [])]);
  useLayoutEffect(() => void (booking = { service, duration, lines }), [service, duration, lines]);
  return (
    <StepServiceDetails
      onNext={onNext}
      onQuoteSelected={onQuoteSelected}
      onServiceSelected={onServiceSelected}
      {...props}
      {...{ serviceName: service, setService, duration, setDuration, lines }}
      setLines={(next) => {
        setLines(next);
        setService(next[0]?.description.trim() ?? '');
      }}
    />
  );
}

const type = async (name: string, value: string, place = 0) =>
  fireEvent.change((await screen.findAllByRole('textbox', { name }))[place]!, { target: { value } });

beforeAll(async () => {
  await backend.insert('clients', [rae]);
  await backend.insert('invoices', [
    accepted,
    aQuote(1002, 'Pruning'),
    aQuote(1003, 'Mowing season', { quote_meta: { type: 'seasonal' } }),
    aQuote(1004, 'Void', { status: 'void' }),
    done,
    booked,
  ]);
  await backend.insert('jobs', [
    aJob({ client_id: rae.id, origin_quote_id: done.id, status: 'completed' }),
    aJob({ client_id: rae.id, origin_quote_id: booked.id, payment_status: 'invoiced' }),
  ]);
  await backend.insert('user_services', [
    { user_id: owner.id, service_name: 'Mowing', default_price: 55, duration_minutes: 40 },
    { user_id: owner.id, service_name: 'Hedging', default_price: 90, duration_minutes: 0 },
  ]);
});

beforeEach(async () => {
  vi.resetAllMocks();
  backend.faults.reset();
  await signInApp(backend, 'owner');
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
  setCachedCountry('AU');
});
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

test('while the list of services is on its way, that shows', async () => {
  const slow = backend.faults.next({ path: '/rest/v1/user_services' }, 'stall');
  render(<Host />);
  await screen.findByLabelText('Loading…');
  slow.release();
  await screen.findByRole('button', { name: 'Mowing' });
  expect(screen.queryByLabelText('Loading…')).toBeNull();
});

test('a tapped service brings its line and length, and lets go of a quote', async () => {
  render(<Host clientId={rae.id} duration="25" />);
  await findAndPress(/^Quote #1001\. Hedging \+ Green waste\. \$80\.00\. Tap to use/);
  expect(booking).toMatchObject({
    service: 'Hedging',
    duration: '25',
    lines: [{ amount: 60 }, { amount: 20 }],
  });
  expect(onQuoteSelected).toHaveBeenLastCalledWith(accepted.id, '');

  await findAndPress('Mowing');
  expect(booking).toMatchObject({ service: 'Mowing', duration: '40', lines: [{ rate: 55 }] });
  expect(onQuoteSelected).toHaveBeenLastCalledWith(null);
  expect(onServiceSelected.mock.lastCall).toMatchObject([{ service_name: 'Mowing', default_price: 55 }]);

  await findAndPress(/^Quote #1002.*Not accepted yet/);
  expect(booking.service).toBe('Pruning');
  expect(onQuoteSelected).toHaveBeenLastCalledWith(null);
  expect(screen.queryByRole('button', { name: /#1003|#1004/ })).toBeNull();
});

test('the quote that is being booked is shown as chosen, until a service is tapped', async () => {
  render(<Host clientId={rae.id} initialQuoteId={accepted.id} />);
  await screen.findByRole('button', { name: /^Quote #1001/, pressed: true });
  await findAndPress('Mowing');
  screen.getByRole('button', { name: /^Quote #1001/, pressed: false });
});

test('the work of a quote can be booked again once it is done, and not before', async () => {
  render(<Host clientId={rae.id} />);
  await findAndPress(/^Quote #1005/);
  expect(booking).toMatchObject({ service: 'House wash', lines: [{ amount: 60 }, { amount: 20 }] });
  expect(onQuoteSelected).toHaveBeenLastCalledWith(null);
  await findAndPress(/^Quote #1006/);
  expect(onQuoteSelected).toHaveBeenLastCalledWith(booked.id, '');
});

test('a quote brings its address, and takes it along when another quote is chosen', async () => {
  const place = { address_text: '', lat: 1, lng: 1 };
  const locations = [
    { ...place, id: null, label: 'Main' },
    { ...place, id: 'shop', label: 'Shop' },
    { ...place, id: 'farm', label: 'Farm' },
  ];
  function AtAddress() {
    const [selectedLocationId, onSelectLocation] = useState<string | null>(null);
    return <Host clientId={rae.id} {...{ locations, selectedLocationId, onSelectLocation }} />;
  }
  render(<AtAddress />);
  const isAt = (name: string) => screen.getByRole('button', { name, pressed: true });
  await findAndPress(/^Quote #1006/);
  isAt('Shop');
  await findAndPress(/^Quote #1005/);
  isAt('Main');
  await findAndPress('Farm');
  await findAndPress(/^Quote #1001/);
  isAt('Farm');
});

const mow: LineItem = { id: 'a', description: 'Mow', rate: 40, amount: 40 };
const NO_LENGTH = 'Enter how many minutes this job takes.';

test.each([
  ['no name', { lines: [{ ...mow, description: ' ' }], serviceName: ' ' }, /service name/],
  ['no lines', { lines: [], serviceName: 'Mow' }, 'Add at least one line item.'],
  ['a length with a leading zero', { duration: '07' }, NO_LENGTH],
  ['a plain quote needs no length', { duration: '', isQuote: true }, null],
  ['the visits of a season do', { duration: '', isQuote: true, isSeasonalQuote: true }, NO_LENGTH],
  ['all there', {}, null],
])('Next checks what was entered: %s', async (_case, props, complaint) => {
  render(<Host serviceName="Mow" duration="45" lines={[mow]} {...props} />);
  await findAndPress('Next');
  if (complaint) screen.getByRole('alert', { name: complaint });
  await waitFor(() => expect(onNext).toHaveBeenCalledTimes(complaint ? 0 : 1));
});

test('a complaint ends with its cause', async () => {
  render(<Host serviceName="Mow" lines={[mow]} />);
  await findAndPress('Next');
  screen.getByRole('alert', { name: NO_LENGTH });
  await type('Duration', '45');
  expect(screen.queryByRole('alert')).toBeNull();
});

test('work for nothing goes on only when that is meant', async () => {
  const answers = [false, true];
  const leave = __registerDialogHost(async (request) => {
    told(request.message);
    return answers.shift();
  });
  render(<Host serviceName="Mow" duration="45" lines={[{ ...mow, rate: 0, amount: 0 }]} />);
  await findAndPress('Next');
  await waitFor(() => expect(told).toHaveBeenCalledExactlyOnceWith('Are you sure this is a $0 job?'));
  expect(onNext).not.toHaveBeenCalled();
  await findAndPress('Next');
  await waitFor(() => expect(onNext).toHaveBeenCalledOnce());
  leave();
});

test('a new service joins the list and the booking once, also when its first answer was lost', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  render(<Host />);
  await findAndPress('Add service');
  await findAndPress('Save');
  screen.getByRole('alert', { name: 'Enter name' });
  await type('Name', ' Gutters ');
  await type('Price', '1,080', 1);
  await type('Duration', '45', 1);
  await findAndPress('Weekly');
  fireEvent.click(screen.getByRole('switch', { name: 'One-off service?' }));

  backend.faults.next({ method: 'POST', path: '/rest/v1/user_services' }, 'lost-answer');
  await findAndPress('Save');
  await screen.findByRole('alert', { name: 'Could not add service.' });
  await findAndPress('Save');
  await waitFor(() => expect(screen.queryByRole('switch')).toBeNull());
  expect(screen.getAllByRole('button', { name: 'Gutters' })).toHaveLength(1);

  const gutters = { service_name: 'Gutters', default_price: 1080, duration_minutes: 45 };
  expect(onServiceSelected.mock.calls).toMatchObject([
    [{ ...gutters, default_frequency: null, is_one_off: true }],
  ]);
  expect(booking).toMatchObject({ service: 'Gutters', duration: '45', lines: [{ amount: 1080 }] });
  expect(screen.getByRole('button', { name: 'Gutters', pressed: true })).toBeDefined();
});

test('office staff can’t add to the list of services', async () => {
  setCachedRole('office');
  render(<Host />);
  await screen.findByRole('button', { name: 'Mowing' });
  expect(screen.queryByRole('button', { name: 'Add service' })).toBeNull();
});
