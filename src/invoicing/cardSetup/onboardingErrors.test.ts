/*
 * Checks the words that an owner reads when the setup fails, first for errors from backend calls
 * and then for the `error` parameter of the return link. The tests share the lookup language, so
 * it goes back to `en` after each of them.
 */
import { FunctionsFetchError } from '@supabase/supabase-js';
import { afterEach, expect, test } from 'vitest';
import { FunctionError } from '@/core/net';
import { setLookupLanguage, t } from '@/i18n/messages';
import { stripeOnboardingError, stripeReturnError } from './onboardingErrors';

afterEach(() => setLookupLanguage('en'));

const refusal = (body: Record<string, unknown>) => new FunctionError(400, body);

// Only a two-letter country is named in the text: `de` becomes DE, while `DEU` gets the request to
// choose a country. Plain objects inherit `constructor`, so that row would fail if the codes were
// kept in an object instead of a `Map`.
test.each([
  [refusal({ code: 'unsupported_country', country: 'de' }), 'for country DE.'],
  [refusal({ code: 'unsupported_country', country: 'DEU' }), 'Choose your business country'],
  [refusal({ code: 'owner_required', error: 'No' }), 'A business administrator'],
  [refusal({ code: 'constructor', error: 'Too many tries' }), 'Too many tries'],
  [refusal({ message: 'Missing Authorization header' }), 'Please sign in again before'],
  [refusal({}), 'Could not connect to Stripe'],
  [new FunctionsFetchError(new TypeError('Failed to fetch')), 'Could not connect to Stripe'],
])('%j is worded "%s"', (failure, words) => {
  expect(stripeOnboardingError(failure).message).toContain(words);
});

test('the backend’s English is not shown in Spanish', () => {
  setLookupLanguage('es');
  expect(stripeOnboardingError(refusal({ error: 'Too many tries' })).message).toBe(
    t('settings.stripeConnectRetry'),
  );
});

// The `t` calls in this table run while the tests are being collected, before the Spanish test
// switches the language, so they give English texts.
test.each([
  ['tavrel://stripe-return', null],
  ['no link', null],
  ['tavrel://stripe-return?error=access_denied', t('settings.stripeSetupCancelled')],
  ['tavrel://stripe-return?error=Call+this+number', t('settings.stripeReturnFailed')],
])('the return link %s says %s', (link, words) => {
  expect(stripeReturnError(link)).toBe(words);
});
