import type { AutoPayState, SeasonalAgreement } from './types';

export interface Seasonals {
  agreements: readonly SeasonalAgreement[];
  /** By the client's id. */
  autoPay: ReadonlyMap<string, AutoPayState>;
  summary: {
    /** Agreements to book, or with an overdue bill. */
    needsYou: number;
  };
  refresh: () => Promise<void>;
}

const NONE: Seasonals = {
  agreements: [],
  autoPay: new Map(),
  summary: { needsYou: 0 },
  refresh: async () => {},
};

/** The business's seasonal agreements, or one client's: there are none yet. */
export const useSeasonals = (_clientId?: string, _isOn = true): Seasonals => NONE;
