import { requireOptionalNativeModule } from 'expo';
import type { CanPickDocuments, PickDocument } from './types';

/** False in a build without the picker, where importing it would end the app. */
export const canPickDocuments: CanPickDocuments = () => !!requireOptionalNativeModule('ExpoDocumentPicker');

export const pickDocument: PickDocument = async (type) => {
  const { getDocumentAsync } = await import('expo-document-picker');
  return (await getDocumentAsync({ type, copyToCacheDirectory: true })).assets?.[0] ?? null;
};
