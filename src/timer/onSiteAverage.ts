export interface OnSiteAverage {
  avgMinutes: number;
  /** The visits that it was taken from. */
  samples: number;
}

export interface OnSiteMatch {
  serviceType?: string;
  /** Null for the client's main address. */
  propertyId?: string | null;
  hasHelper?: boolean;
}

/** How long such a visit to the client usually takes. Null for now: times on site aren't recorded yet. */
export const getClientAverageOnSiteMinutes = (
  _clientId: string,
  _match?: OnSiteMatch,
): Promise<OnSiteAverage | null> => Promise.resolve(null);
