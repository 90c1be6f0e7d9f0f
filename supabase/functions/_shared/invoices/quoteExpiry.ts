interface Quote {
  status?: string | null;
  accepted_at?: string | null;
  valid_until: string | null;
}

/** Only a quote that waits for its answer expires, at the end of its last day. */
export const isExpiredOn = ({ status, accepted_at, valid_until }: Quote, businessDay: string): boolean =>
  !!valid_until && status === 'sent' && !accepted_at && businessDay > valid_until;
