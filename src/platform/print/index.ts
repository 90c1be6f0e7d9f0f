import { requireOptionalNativeModule } from 'expo';
import { File, Paths } from 'expo-file-system';
import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { openSystemSheet } from '../layers';
import type { SharePdf } from './types';

export const sharePdf: SharePdf = async (name, html) => {
  // In a build without the native part of `expo-print`, importing the package would end the app.
  if (!requireOptionalNativeModule('ExpoPrint')) return 'unprintable';
  const { printToFileAsync } = require('expo-print') as typeof import('expo-print');
  const { uri } = await printToFileAsync({ html });
  const address = await rename(uri, name);
  if (!(await isAvailableAsync())) return 'unavailable';
  await openSystemSheet(() =>
    shareAsync(address, { dialogTitle: name, mimeType: 'application/pdf', UTI: 'com.adobe.pdf' }),
  );
  return 'shared';
};

/** The printed file has a random name. It keeps that name if it can't be renamed. */
async function rename(printed: string, name: string): Promise<string> {
  try {
    const file = new File(Paths.cache, name);
    await new File(printed).move(file, { overwrite: true });
    return file.uri;
  } catch {
    return printed;
  }
}
