import { expect, test } from '@jest/globals';
import app from '../../app.json';

test('Android’s backup leaves the app’s data out, as the stored sign-in is among it', () => {
  expect(app.expo.android).toHaveProperty('allowBackup', false);
});
