import { afterEach, beforeEach, test } from '@jest/globals';
import { signIn, signOut, startApp, tap } from './phone';
import { StackActions } from '@react-navigation/native';
import { fireEvent, screen, waitFor } from '@testing-library/react-native';
import { navigationRef } from '@/app/navigation/ref';
import { expectNoErrors } from './failOnErrors';
import { settle } from './native/network';

beforeEach(startApp);
afterEach(signOut);

async function openSample(login: string): Promise<void> {
  await signIn(login);
  await settle();
  navigationRef.dispatch(StackActions.push('BankFeed', { entry: 'sample' }));
}

test('an Australian owner matches made-up payments', async () => {
  await openSample('owner');
  await tap('Connect sample bank');
  await tap(/^Continue with/);
  await tap('Import sample transactions');
  await tap('Who paid?');
  await fireEvent.press(await screen.findByRole('radio', { name: /Jess Marlow/ }));
  await tap('Confirm sample match');
  await tap('Import next sample payment');
  await screen.findByText(/^\$355\.00 matched/);
  expectNoErrors('The Australian sample');
});

test('an American owner is shown around, and sees a notice that the phone refuses to show', async () => {
  await openSample('owner.us');
  await tap('Start walkthrough');
  for (let step = 1; step < 5; step += 1) await tap('Next');
  await tap('Tap here to see a sample payment notice');
  await waitFor(() => screen.getByText('Marisol T paid $85.00'));
  expectNoErrors('The American sample');
});
