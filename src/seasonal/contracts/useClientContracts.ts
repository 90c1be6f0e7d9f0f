export interface ClientContracts {
  /** Whether this member can have contracts shown and written. */
  available: boolean;
  refresh: () => Promise<void>;
}

const NONE: ClientContracts = { available: false, refresh: async () => {} };

/** A client's contracts: they aren't read yet. */
export const useClientContracts = (_clientId: string): ClientContracts => NONE;
