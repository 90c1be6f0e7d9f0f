/*
 * Tests the delivery step in its quote and invoice forms, the sheet that picks a channel, and the
 * choice of a site visit. Most checks go through `offered`, which lists the enabled controls in
 * their order on the screen, so a control that is missing, extra or wrongly enabled fails the
 * test. `show` and `press` wait inside `act`, so the updates that follow are done before anything
 * is checked.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { SendChannelSheet, type SendChannelSheetProps } from '@/invoicing/delivery/SendChannelSheet';
import { StepDelivery, type StepDeliveryProps } from '@/invoicing/delivery/StepDelivery';
import { StepQuoteDelivery } from './StepQuoteDelivery';
import { StepQuoteVisitChoice } from './StepQuoteVisitChoice';

// Icons render again once their font has loaded.
const show = (piece: ReactElement) => act(async () => void render(piece));

afterEach(cleanup);

const ignore = () => {};
/**
 * These two are offered whatever the client's contacts are, as neither needs a channel.
 */
const KEEP = ["Save as draft (don't send)", 'Download PDF'];
/** Icons are letters of a font of their own. */
const ICON = /\p{Private_Use}/gu;
const contacts = { clientPhone: '0400 111 222', clientEmail: 'uma@test.example' };

/**
 * A string has to equal the whole accessible name, while a pattern may match part of it.
 */
const press = (name: string | RegExp) => act(async () => screen.getByRole('button', { name }).click());
/** The enabled controls, by the first words of their labels. */
const offered = (role = 'button') =>
  screen
    .getAllByRole(role)
    .filter((control) => control.getAttribute('aria-disabled') !== 'true')
    .map((control) => control.getAttribute('aria-label') ?? control.textContent)
    .map((label) => label.replace(ICON, '').split(',')[0]);

// Each row gives the contacts and the channels they open. Without any channel a notice appears,
// but the quote can still be saved or downloaded.
test.each([
  ['phone and e-mail', contacts, ['SMS', 'Email', 'Both']],
  ['a phone', { clientPhone: '0400' }, ['SMS']],
  ['an e-mail', { clientEmail: 'uma@test.example' }, ['Email']],
  ['neither', {}, []],
])('a quote for a client with %s', async (_case, client, channels) => {
  await show(<StepQuoteDelivery {...client} onSelect={vi.fn()} onBack={ignore} />);
  expect(offered()).toEqual([...channels, ...KEEP, 'BACK']);
  expect(!!screen.queryByText(/No email or phone saved/)).toBe(!channels.length);
});

test('the validity is chosen beside the channel', async () => {
  const onChange = vi.fn();
  const validity = { value: 14, onChange, keepDay: '2020-05-01' };
  await show(<StepQuoteDelivery validity={validity} onSelect={vi.fn()} onBack={ignore} />);
  // `getByRole` throws on several matches, so this also proves that just one chip is pressed.
  expect(screen.getByRole('button', { pressed: true }).textContent).toBe('14 days');
  await press('Until Fri 1 May 2020');
  await press('No expiry');
  // The kept day is reported as the word `keep`, not as a date. The value stays at 14 throughout,
  // as the mock changes no props.
  expect(onChange.mock.calls).toEqual([['keep'], ['none']]);
});

/**
 * The given props come last, so a test can override any of the defaults.
 */
const showInvoice = (props: Partial<StepDeliveryProps>) =>
  show(
    <StepDelivery
      {...contacts}
      mode="send"
      hasEmail
      hasPhone
      hasNoContact={false}
      canCharge
      currencySymbol="$"
      onSelect={vi.fn()}
      onBack={ignore}
      {...props}
    />,
  );

test('a bouncing address switches its channels off and leads to the client', async () => {
  const onNavigateToClient = vi.fn();
  await showInvoice({
    emailUndelivered: true,
    clientId: 'uma',
    onNavigateToClient,
    mode: 'charge',
    canCharge: false,
  });
  // Email and Both are missing because they are disabled. In their place stands the notice about
  // the address, which is itself a button.
  expect(offered()).toEqual(['SMS', expect.stringMatching(/^Email to uma@/), ...KEEP, 'BACK']);
  screen.getByText(/AutoPay is not active/);
  await press(/isn't being delivered/);
  expect(onNavigateToClient).toHaveBeenCalledWith('uma');
});

test('a double tap charges once', async () => {
  const onSelect = vi.fn(async () => {});
  await showInvoice({ onSelect });
  const charge = screen.getByRole('button', { name: /^Charge AutoPay/ });
  // Both clicks fall in one synchronous callback, with no wait between them for the first charge
  // to finish.
  await act(async () => [charge.click(), charge.click()]);
  expect(onSelect.mock.calls).toEqual([['charge']]);
});

test('a charge above the limit waits for the owner', async () => {
  const [confirmWhaleCharge, switchToSend] = [vi.fn(), vi.fn()];
  await showInvoice({
    // Instead of charging, the handler answers with the limit and the total, and the step turns
    // that answer into a question.
    onSelect: async () => ({ whaleCheck: true, limit: 200, total: 250.5 }),
    confirmWhaleCharge,
    switchToSend,
  });
  await press(/^Charge AutoPay/);
  await screen.findByText('Amount ($250.50) exceeds your auto-pay limit ($200.00).');
  await press('Send Invoice Instead');
  // Choosing to send instead has called neither callback so far, and the charge can be pressed
  // again.
  expect([confirmWhaleCharge.mock.calls, switchToSend.mock.calls]).toEqual([[], []]);

  await press(/^Charge AutoPay/);
  await press('CHARGE ANYWAY');
  await press('Cancel');
  // Each callback has now been called once, without arguments: the inner empty list is the
  // argument list of that one call.
  expect([confirmWhaleCharge.mock.calls, switchToSend.mock.calls]).toEqual([[[]], [[]]]);
  expect(offered()).toContain('SMS');
});

// The columns are the props, the buttons expected besides Close, and whether the choice can be
// remembered. Send goes if the selected channel needs the bouncing address, but stays for a text.
// A charge can't be remembered, and a sending under way leaves Close alone.
test.each<[string, Partial<SendChannelSheetProps>, string[], boolean]>([
  ['a text', { selected: 'sms', emailUndelivered: true }, ['Send', ...KEEP], true],
  ['an e-mail that would bounce', { selected: 'both', emailUndelivered: true }, KEEP, true],
  ['a charge', { selected: 'charge' }, ['Send', ...KEEP], false],
  ['a sending under way', { busy: true }, [], true],
])('the sheet with %s', async (_case, props, buttons, canBeRemembered) => {
  await show(
    <SendChannelSheet
      visible
      channels={['share', 'sms', 'email', 'both']}
      canCharge
      selected="sms"
      canRemember
      remember={false}
      sendLabel="Send"
      draftLabel={KEEP[0]!}
      {...{ onClose: ignore, onSelect: ignore, onToggleRemember: ignore }}
      {...{ onSend: ignore, onSaveDraft: ignore, onDownloadPdf: ignore }}
      {...props}
    />,
  );
  // A bouncing address takes away both channels that use e-mail, while the sheet is still given
  // all four.
  const mails = props.emailUndelivered ? [] : ['Email', 'Both'];
  expect(offered('radio')).toEqual(['Share link', 'SMS', ...mails, 'Charge AutoPay']);
  expect(offered()).toEqual(['Close', ...buttons]);
  expect(!!screen.queryByRole('checkbox', { name: 'Remember this option for this client' })).toBe(
    canBeRemembered,
  );
});

test('while the draft is saved only the visit’s length can be changed', async () => {
  const setMinutes = vi.fn();
  const moves = { onBookVisit: ignore, onSendNow: ignore, onBack: ignore };
  await show(<StepQuoteVisitChoice busy minutes={30} setMinutes={setMinutes} {...moves} />);
  // The two cards and the back button would be listed here if they were enabled.
  expect(offered()).toEqual(['15 min', '30 min', '45 min', '60 min']);
  await press('45 min');
  expect(setMinutes).toHaveBeenCalledWith(45);
});
