import { getDocumentAsync } from 'expo-document-picker';
import type { CanPickDocuments, PickDocument } from './types';

export const canPickDocuments: CanPickDocuments = () => true;

// Unless told otherwise the picker reads the whole file, however large, before anybody has seen its size.
export const pickDocument: PickDocument = async (type) =>
  (await getDocumentAsync({ type, base64: false })).assets?.[0] ?? null;
