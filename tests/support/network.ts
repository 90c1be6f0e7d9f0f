import { vi } from 'vitest';
import { network } from '@/platform/network';

/** Sets what the phone says of its network. Null means that it doesn't know. */
export function setOnline(isOnline: boolean | null) {
  return vi.spyOn(network, 'read').mockResolvedValue({
    isConnected: isOnline,
    isInternetReachable: isOnline,
    type: 'wifi',
  });
}
