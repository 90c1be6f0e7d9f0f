import { useEffect } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';

export interface BankConnection {
  /** Only an "active" one is linked and syncing. */
  status: string;
  last_synced_at: string | null;
}

interface Props {
  onConnections: (connections: BankConnection[]) => void;
  onReadFailed: () => void;
  /** A bank was linked, reconnected, disconnected or synced. */
  onChanged: () => void;
}

/** No bank can be connected yet, so it reports no connections and draws nothing. */
export function ConnectedBanksCard(props: Props) {
  const onConnections = useStableCallback(props.onConnections);
  useEffect(() => onConnections([]), [onConnections]);
  return null;
}
