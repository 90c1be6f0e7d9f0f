import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRef, useImperativeHandle } from 'react';
import { afterEach, expect, test } from 'vitest';
import { setCachedBusinessId } from '@/core/identity';
import { pause } from '@/core/net';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { findAndPress, isOff, press } from '../../../tests/support/taps';
import { type InvoiceSetupGate, useInvoiceSetup } from './useInvoiceSetup';

const backend = freshBackend();
const phone = freshPhone(backend);
afterEach(cleanup);

const SAVE = { path: '/rest/v1/rpc/confirm_invoice_setup' };
const gate = createRef<InvoiceSetupGate>();

function Host() {
  const setup = useInvoiceSetup();
  useImperativeHandle(gate, () => setup);
  return setup.content;
}

const setComplete = (isComplete: boolean, country = 'AU') =>
  backend.regions.AU.db.query(
    `update profiles set invoice_setup_complete = $1, country = $2, is_gst_registered = false,
       custom_tax_rate = null, business_abn = null, home_address = null, home_lat = 53.8, home_lng = -1.5
       where id = $3`,
    [isComplete, country, people.owner.id],
  );

function ask(force?: boolean) {
  let answer!: ReturnType<InvoiceSetupGate['ensureReady']>;
  act(() => void (answer = gate.current!.ensureReady(force)));
  return answer;
}
const choose = async (name: RegExp) => fireEvent.click(await screen.findByRole('radio', { name }));
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

test('the owner is told what is missing, and what was typed outlasts a failed save', async () => {
  await setComplete(false);
  render(<Host />);
  const answer = ask();
  await findAndPress('Save and continue');
  await screen.findByText('Choose whether your business charges GST.');
  await choose(/^Yes/);
  press('Save and continue');
  await screen.findByText('Enter your ABN before sending tax invoices.');
  expect(backend.faults.requests(SAVE)).toEqual([]);

  type('ABN', ' 51 824 753 556 ');
  type('GST rate (%)', '12,5');
  backend.faults.next(SAVE, 'cut');
  await act(() => pause(0));
  press('Save and continue');
  expect(isOff('Cancel')).toBe(true);
  await screen.findByText(/^We couldn’t save/);
  await expect.poll(() => isOff('Cancel')).toBe(false);
  press('Save and continue');
  expect(await answer).toMatchObject({
    invoice_setup_complete: true,
    is_gst_registered: true,
    custom_tax_rate: 12.5,
    business_abn: '51 824 753 556',
  });
  expect(gate.current!.isOwner()).toBe(true);
  await expect.poll(() => gate.current!.active).toBe(false);
});

test.each([
  ['leave it out', null, '', null, 53.8],
  ['look it up', '31 Sefton Park Road, Bristol BS7 9AN', '31 sef', /Sefton Park Road/, 51.4],
  ['type a box that the search misses', 'PO Box 77, Leeds', 'PO Box 77, Leeds', /^Use typed/, 53.8],
])(
  'a British owner is asked for the address on invoices, and may %s',
  async (_case, home_address, typed, choice, home_lat) => {
    await setComplete(false, 'GB');
    render(<Host />);
    const answer = ask();
    await choose(/^No/);
    if (home_address) {
      press('Search Address...');
      fireEvent.change(await screen.findByRole('textbox', { name: /address/i }), {
        target: { value: typed },
      });
      await findAndPress(choice!);
      await screen.findByText(home_address);
    }
    press('Save and continue');
    const home = { home_address, home_lat: expect.closeTo(home_lat, 0) };
    expect(await answer).toMatchObject({ invoice_setup_complete: true, ...home });
  },
);

test('a business that has confirmed passes in one round trip, unless the panel is asked for', async () => {
  await setComplete(true);
  render(<Host />);
  const held = backend.faults.next({ path: /auth\/v1\/user|get_business_id|profiles/ }, 'stall', {
    times: 3,
  });
  const answer = ask();
  await expect.poll(() => backend.faults.requests({ path: /get_business_id|profiles/ })).toHaveLength(2);
  expect(screen.queryByText('Before your first invoice')).toBeNull();
  held.release();
  expect(await answer).toMatchObject({ id: people.owner.id });

  const forced = ask(true);
  await screen.findByText('Before your first invoice');
  expect(ask()).toBe(forced);
  cleanup();
  expect(await forced).toBeNull();
});

test('the office retries after a failed load, and again once the owner has confirmed', async () => {
  await setComplete(false);
  await phone.signIn('office');
  setCachedBusinessId(people.office.id); // the server's answer counts, not the phone's memory
  render(<Host />);
  backend.faults.next({ path: /get_business_id/ }, { status: 500 });
  const answer = ask();
  await screen.findByText(/^We couldn’t check/);
  press('Retry');
  await screen.findByText(/^The business owner needs/);
  await setComplete(true);
  press('Retry');
  expect(await answer).toMatchObject({ id: people.owner.id });
  expect(gate.current!.isOwner()).toBe(false);
});

test('a load that ends after Cancel shows nothing', async () => {
  await setComplete(false);
  render(<Host />);
  const answer = ask();
  press('Cancel');
  expect(await answer).toBeNull();
  await expect.poll(() => backend.faults.requests({ path: /profiles/ })[0]?.status).toBe(200);
  await act(() => pause(200));
  expect(gate.current!.active).toBe(false);
});
