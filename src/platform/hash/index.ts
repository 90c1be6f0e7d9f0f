import { CryptoDigestAlgorithm, digestStringAsync } from 'expo-crypto';

/** In hexadecimal, in lower case */
export const sha256 = (text: string): Promise<string> =>
  digestStringAsync(CryptoDigestAlgorithm.SHA256, text);
