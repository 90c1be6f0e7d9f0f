/*
 * Drives the onboarding screen against the regional test backends, from a started session to the
 * navigation reset that leaves the screen. The tests act through labels and buttons as a user
 * would, then read the outcome from the database, storage or the session. The backend and the
 * identity caches are shared, so injected faults are reset before each test and the caches cleared
 * after it. Signing in has to come before rendering, because the wizard loads its owner on mount.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ScreenProps } from '@/app/navigation/routes';
import { takePlannedSignUp } from '@/auth/plannedSignUp';
import { adoptRegionalSession } from '@/core/backend/client';
import { getBundledRegionConfig, getClient, type Region } from '@/core/backend/state';
import { clearAllAuthCaches, getCachedCountry, setCachedUserId } from '@/core/identity';
import { authEvents } from '@/core/session';
import { setLanguage } from '@/i18n/language';
import { storage } from '@/platform/storage';
import { startSession } from '../../local/auth/sessions.ts';
import { asCaller } from '../../local/db.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { findAndPress, press } from '../../tests/support/taps.ts';
import { firstRunKey } from '@/app/firstRun/firstRun';
import { OnboardingWizard } from './OnboardingWizard';

const backend = freshBackend();
const { crew, office } = people;
/**
 * Matches the request that completes the setup, both to make it fail and to count how often it was
 * sent.
 */
const RPC = { path: '/rest/v1/rpc/complete_quick_onboarding' };

/**
 * Starts a session directly for the person, with no sign-in form, then makes the app adopt it for
 * the region and caches the user's id.
 */
async function signIn(who: PersonName, region: Region = 'AU') {
  const session = await startSession(backend.regions[region], people[who].id);
  await adoptRegionalSession(getBundledRegionConfig(region)!, session);
  setCachedUserId(people[who].id);
}

/** Returns the mock that opens the next screen. */
async function open() {
  const reset = vi.fn();
  // The wizard calls nothing on navigation but reset, so the cast holds for now. Another
  // navigation call in the wizard would need its own mock here.
  const props = { navigation: { reset } } as unknown as ScreenProps<'Onboarding'>;
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <OnboardingWizard {...props} />
    </SafeAreaProvider>,
  );
  return reset;
}

/**
 * The exact argument that reset gets when the wizard leaves for Home. The flag is true only after
 * finishing with "Show me around".
 */
const home = (startFirstJobGuide: boolean) => ({
  index: 0,
  routes: [{ name: 'Home', params: { startFirstJobGuide } }],
});
const nameField = () => screen.findByLabelText<HTMLInputElement>('Business name');

async function problem(text: RegExp): Promise<void> {
  await waitFor(() => expect(screen.getByRole('alert').textContent).toMatch(text));
  // A button learns in an effect that it is enabled again, a moment after the text is drawn.
  await new Promise((resolve) => setTimeout(resolve, 50));
}

beforeEach(() => backend.faults.reset());
afterEach(clearAllAuthCaches);

test('an owner’s hasty taps make one business, in the country chosen elsewhere meanwhile', async () => {
  await signIn('crew');
  const reset = await open();
  const name = await nameField();
  press('Show me around');
  await problem(/need a name/);
  expect(document.activeElement).toBe(name);
  fireEvent.change(name, { target: { value: '  Cora’s Hedges ' } });

  const { db } = backend.regions.AU;
  // Changes the country behind the open form, which still holds the one it loaded on mount. The
  // next tap must notice the difference.
  await db.query(`update profiles set country = 'NZ' where id = $1`, [crew.id]);
  press('Show me around');
  await problem(/country changed/);
  // Serves as an assertion: getByRole throws unless the picker already shows the new country.
  screen.getByRole('button', { name: 'Business Country: New Zealand' });
  press('Show me around');
  // No await separates the two taps, so this one arrives while the first is still running. The
  // guide flag in the result shows that the first choice counted.
  press('Let me in');
  await waitFor(() => expect(reset).toHaveBeenCalledExactlyOnceWith(home(true)));
  // Four taps lead to a single request: the first lacks a name, the second meets a changed
  // country, and the last finds the third still at work.
  expect(backend.faults.requests(RPC)).toHaveLength(1);
  const { rows } = await db.query(`select business_name, country from profiles where id = $1`, [crew.id]);
  // The spaces typed around the name are gone from the stored value.
  expect(rows).toEqual([{ business_name: 'Cora’s Hedges', country: 'NZ' }]);
});

// The typed address is stored without its outer spaces, and an empty one is stored as null, since
// the field is optional.
test.each([
  [' omar@hedges.example ', 'omar@hedges.example'],
  ['', null],
])('an owner whose address Apple hides may name one for clients: "%s"', async (typed, stored) => {
  const { db } = backend.regions.US;
  // This must precede open(): the owner is loaded once, and that load decides whether the email
  // field is shown.
  await db.query(`update auth.users set email = 'x1@privaterelay.appleid.com' where id = $1`, [office.id]);
  await db.query('delete from profiles where id = $1', [office.id]);
  await signIn('office', 'US');
  const reset = await open();
  fireEvent.change(await nameField(), { target: { value: 'Omar’s Hedges' } });
  const email = screen.getByLabelText('Business email');
  fireEvent.change(email, { target: { value: 'omar@hedges' } });
  press('Let me in');
  await problem(/valid email/);
  expect(document.activeElement).toBe(email);
  fireEvent.change(email, { target: { value: typed } });
  press('Let me in');
  await waitFor(() => expect(reset).toHaveBeenCalledWith(home(false)));
  const { rows } = await db.query('select email from profiles where id = $1', [office.id]);
  expect(rows).toEqual([{ email: stored }]);
});

test('who set up the business on another phone, or lost the answer, is let in', async () => {
  await signIn('crew', 'UK');
  const reset = await open();
  fireEvent.change(await nameField(), { target: { value: 'Cora’s Hedges' } });
  // The first tap shows an error although the setup may have gone through. The second must then
  // end as done and still offer the guide, rather than fail on the existing business.
  backend.faults.next(RPC, 'lost-answer');
  press('Show me around');
  await problem(/couldn’t finish/);
  press('Show me around');
  await waitFor(() => expect(reset).toHaveBeenCalledWith(home(true)));
  // The region is keyed 'UK', while the cached country is the code 'GB'.
  expect(getCachedCountry()).toBe('GB');

  // Mounting again with the business in place leaves without any tap, and without the guide.
  const again = await open();
  await waitFor(() => expect(again).toHaveBeenCalledWith(home(false)));
});

test('a name typed before the app was closed is still there, and nobody else’s session gets it', async () => {
  await signIn('office');
  await storage.set(firstRunKey(office.id, 'name'), 'Omar Mows');
  const reset = await open();
  expect((await nameField()).value).toBe('Omar Mows');
  // Swaps the session under the mounted form, which still holds the earlier user as its owner.
  // Finishing must then fail before any setup request is sent.
  await signIn('stranger');
  press('Let me in');
  await problem(/couldn’t finish/);
  expect(reset).not.toHaveBeenCalled();
  expect(backend.faults.requests(RPC)).toHaveLength(0);
});

// The columns are the region and the stored values of the bank and mileage offers; null means that
// nothing was stored.
test.each([
  ['US', 'on', 'on'],
  ['AU', null, 'on'],
  ['UK', null, null],
] as const)('in the region %s a new owner is offered what there is', async (region, bank, mileage) => {
  await signIn('switchedOff', region);
  await setLanguage('es');
  const reset = await open();
  const name = await screen.findByLabelText('Nombre del negocio');
  fireEvent.change(name, { target: { value: 'Sol Mows' } });
  press('Entrar ya');
  await waitFor(() => expect(reset).toHaveBeenCalledWith(home(false)));
  const { id } = people.switchedOff;
  // Read once, without waiting, so the offers must be in storage before the wizard goes home. The
  // language below is polled, as it may reach the profile later.
  const offers = ['bankOffer', 'mileageOffer'].map((part) => storage.get(firstRunKey(id, part)));
  expect(await Promise.all(offers)).toEqual([bank, mileage]);
  await waitFor(async () => {
    const { rows } = await backend.regions[region].db.query('select language from profiles where id = $1', [
      id,
    ]);
    expect(rows).toEqual([{ language: 'es' }]);
  });
  // The language outlives the test, so it is set back for the next ones. The wizard is still
  // mounted and renders again, hence act.
  await act(() => setLanguage('en'));
});

test('who picks another region’s country is led to join anew there, and the address is free for it', async () => {
  const { id, email } = office;
  await signIn('office', 'UK');
  await open();
  await findAndPress('Business Country: United Kingdom');
  fireEvent.click(screen.getByRole('radio', { name: 'Australia' }));
  expect(screen.queryByRole('button', { name: 'Let me in' })).toBeNull();
  press('Join again for Australia');
  await waitFor(() => expect(takePlannedSignUp()).toEqual({ email, country: 'AU' }));
  // Selects no columns, since only the row count matters: the account in the old region must be
  // gone.
  const { rowCount } = await backend.regions.UK.db.query('select from auth.users where id = $1', [id]);
  expect(rowCount).toBe(0);
  await waitFor(async () => expect((await getClient().auth.getSession()).data.session).toBeNull());
});

test('a member whose account went with the business is signed out, not made an owner', async () => {
  const endSession = vi.fn();
  authEvents.onAuthFailure(endSession);
  // Runs even when the test fails, so the handler can't catch the events of a later test.
  onTestFinished(() => authEvents.removeHandler());
  await signIn('crew', 'US');
  // The deletion runs as the owner, while the app keeps the crew member's session that was started
  // before it.
  const owner = { role: 'authenticated', sub: people.owner.id } as const;
  await asCaller(backend.regions.US.db, owner, (tx) =>
    tx.query(`select delete_user_account('closing', 'Moving away')`),
  );
  await open();
  await waitFor(() => expect(endSession).toHaveBeenCalled());
});
