import { afterEach, beforeEach, expect, test } from '@jest/globals';
import { signIn, signOut, startApp, tap } from './phone';
import { screen, waitFor } from '@testing-library/react-native';
import { AppState } from 'react-native';
import { maybeCheckForUpdates } from '@/help/updates/checkForUpdates';
import { tapNotice } from './native/notifications';
import { ExpoUpdates, publishUpdate } from './native/updates';

beforeEach(startApp);
afterEach(signOut);

test('newer code is downloaded, and a member restarts into it from the settings', async () => {
  await signIn('crew');
  publishUpdate('00000000-0000-4000-8000-0000000000b2');
  await maybeCheckForUpdates('launch');
  await screen.findByText('Update ready. Restart from Settings › App.');
  // The played phone doesn't say that the app is in front.
  Object.assign(AppState, { currentState: 'active' });
  await tap('Settings');
  await tap(/^Restart to apply update/);
  await waitFor(() => expect(ExpoUpdates.reload).toHaveBeenCalledTimes(1));
});

test('a tap on a notice of news opens the notes', async () => {
  await signIn('crew');
  tapNotice('news', { screen: 'WhatsNew' });
  await screen.findByText('Receipts type themselves');
});
