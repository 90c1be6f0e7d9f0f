import { vi } from 'vitest';
import { network } from '@/platform/network';

/** What the phone says of its network when it is asked; null: it doesn't know. */
export function setOnline(isOnline: boolean | null) {
  return vi.spyOn(network, 'read').mockResolvedValue({
    isConnected: isOnline,
    isInternetReachable: isOnline,
    type: 'wifi',
  });
}
