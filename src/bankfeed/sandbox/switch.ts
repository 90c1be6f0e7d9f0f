/** Whether the owner can look at the test bank. No backend serves it, so it stays off. */
export const canUseFiskilSandbox = (): boolean => false;
