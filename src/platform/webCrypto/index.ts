import { type CryptoDigestAlgorithm, digest, getRandomValues } from 'expo-crypto';

// Phones have no `crypto`. Without it the backend client makes the secret of a Google or Apple sign-in with
// `Math.random`, and sends it unhashed. Only these two functions are supplied: `auth.getClaims` would need more.
globalThis.crypto ??= {
  getRandomValues,
  subtle: { digest: (algorithm: CryptoDigestAlgorithm, data: BufferSource) => digest(algorithm, data) },
} as Crypto;
