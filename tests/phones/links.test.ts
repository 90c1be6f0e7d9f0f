import { expect, jest, test } from '@jest/globals';
import { Linking, Platform } from 'react-native';
import { links } from '@/platform/links';

test('a text is written out on either system', async () => {
  const open = jest.spyOn(Linking, 'openURL').mockResolvedValue();
  await links.open('sms:0400111222?body=On%20my%20way?');
  const sign = Platform.OS === 'ios' ? '&' : '?';
  expect(open).toHaveBeenCalledWith(`sms:0400111222${sign}body=On%20my%20way?`);
});
