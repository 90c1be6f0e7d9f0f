interface Props {
  /** The feed reloads when it changes. */
  reloadKey: number;
  /** The id of a bank payment to show first, or "undo:" and an id to offer undoing its match. */
  focus?: string;
  /** Matched payments are folded away behind a toggle. */
  matchedAsDetails?: boolean;
  onChanged: () => void;
}

/** No bank can be connected yet, so there are no payments to draw. */
export const LiveBankFeed = (_props: Props) => null;
