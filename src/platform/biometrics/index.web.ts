import type { CheckDeviceOwner } from './types';

export const checkDeviceOwner: CheckDeviceOwner = async () => 'unavailable';
