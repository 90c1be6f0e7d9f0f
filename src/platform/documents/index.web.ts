import { getDocumentAsync } from 'expo-document-picker';
import type { CanPickDocuments, PickDocument } from './types';

export const canPickDocuments: CanPickDocuments = () => true;

// By default, the picker reads the whole file before its size can be checked.
export const pickDocument: PickDocument = async (type) =>
  (await getDocumentAsync({ type, base64: false })).assets?.[0] ?? null;
