// Browsers have `crypto` of their own.
export {};
