import { createHash, webcrypto } from 'node:crypto';

export const CryptoDigestAlgorithm = { SHA256: 'SHA-256' };

export const getRandomValues = (array: Uint32Array<ArrayBuffer>) => webcrypto.getRandomValues(array);

export const digest = (algorithm: string, data: Uint8Array<ArrayBuffer>) =>
  webcrypto.subtle.digest(algorithm, data);

export const digestStringAsync = async (algorithm: string, text: string) =>
  createHash(algorithm).update(text).digest('hex');
