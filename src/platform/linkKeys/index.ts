// Phones have no links that are followed by a key.
export {};
