interface Props {
  /** Whether it is on show. */
  active?: boolean;
  /** After a request was decided. */
  onResolved: () => void;
}

/** The crew's requests aren't listed yet. */
export function HoursRequestsPanel(_props: Props) {
  return null;
}
