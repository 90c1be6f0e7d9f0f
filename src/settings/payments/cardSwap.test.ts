/*
 * Runs `toggleCardSwap` against a test backend and checks the settings store, the dialogs, the
 * toasts and the stored authorities. The cases cover a full round trip with an e-mailed link, a
 * refusal because PayTo isn't active, and a save whose answer fails.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { anOwedInvoice, follow } from '../../../tests/support/cards';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { t, tPlural } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { toggleCardSwap } from './cardSwap';

const backend = freshBackend();
const phone = ownerSettings(backend);
/**
 * Aims the fault at the saving call alone, so that the earlier count of clients paying by card
 * still succeeds.
 */
const RPC = { path: '/rest/v1/rpc/set_card_payments_disabled' };
const isSwapped = () => settingsStore().get().cardSwap;
const mailsTo = (email: string) => backend.regions.AU.outbox.list().filter(({ to }) => to === email).length;

// The tests share one backend, and authorities left by an earlier test would change the client
// counts in the dialogs.
beforeEach(async () => {
  await backend.regions.AU.db.query('delete from payment_authorities');
});

test('clients whose cards rest are offered a link for their bank, and keep that when cards are back', async () => {
  const [mailed, unreachable] = [await anOwedInvoice(backend), await anOwedInvoice(backend)];
  const email = 'ada@clients.example';
  await backend.regions.AU.db.query('update clients set email = $1 where id = $2', [email, mailed.clientId]);
  // An address of only spaces must count as none. Two clients lose their card, but only one can be
  // offered a link.
  await backend.regions.AU.db.query(`update clients set email = ' ' where id = $1`, [unreachable.clientId]);

  // Declining the first question must leave the switch off without any toast.
  phone.ask.mockResolvedValueOnce(false);
  await toggleCardSwap(true);
  expect([isSwapped(), phone.toasts]).toEqual([false, []]);

  await toggleCardSwap(true);
  expect(isSwapped()).toBe(true);
  // The first call is the declined dialog, so it is skipped.
  expect(phone.ask.mock.calls.slice(1).map(([{ message }]) => message)).toEqual([
    tPlural('settings.cardSwapConfirmOnBodyClients', 2),
    tPlural('settings.cardSwapLinksBody', 1),
  ]);
  // The links go out in the background after `toggleCardSwap` has returned, so the mail has to be
  // waited for.
  await vi.waitFor(() => expect(mailsTo(email)).toBe(1), 10_000);
  const { rows: links } = await backend.regions.AU.db.query('select url from setup_links');
  await backend.regions.AU.cards.finishPage(await follow(links[0].url));

  await toggleCardSwap(false);
  expect(isSwapped()).toBe(false);
  // False sorts before true, so the unreachable client's row comes first. That client is back on
  // the card, while the mailed one keeps PayTo.
  const { rows } = await backend.regions.AU.db.query(
    'select brand from payment_authorities where not is_paused order by client_id = $1',
    [mailed.clientId],
  );
  expect(rows).toEqual([{ brand: 'card' }, { brand: 'payto' }]);
  expect(phone.toasts).toEqual([
    t('settings.cardSwapDoneOn'),
    tPlural('settings.autopaySendingBody', 1),
    t('settings.cardSwapDoneOff'),
  ]);
});

test('cards stay on while PayTo isn’t active for the business, which the owner is told', async () => {
  await phone.business({ stripe_bank_debits: [] });
  await toggleCardSwap(true);
  expect([isSwapped(), phone.toasts]).toEqual([false, [t('settings.cardSwapNotReady')]]);
});

test.each([
  ['is lost', 'lost-answer', true],
  ['is a refusal', { status: 500 }, false],
] as const)('when the answer %s, the stored row decides', async (_case, fault, isOn) => {
  // With a lost answer the change was stored, so reading the row back finds it on. A status of 500
  // leaves the row off.
  await anOwedInvoice(backend);
  backend.faults.next(RPC, fault);
  await toggleCardSwap(true);
  expect(isSwapped()).toBe(isOn);
  expect(phone.toasts).toEqual([t(isOn ? 'settings.cardSwapDoneOn' : 'settings.cardSwapFailed')]);
  // No second question about links: after a failed answer it isn't known which clients were
  // affected.
  expect(phone.asked()).toEqual([t('settings.cardSwapConfirmOnTitle')]);
});
