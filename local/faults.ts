import type { Service } from './region.ts';

/** A service raises this to end the connection without an answer. */
export class ConnectionCut extends Error {}

export interface Faults {
  wrap(service: Service): Service;
}

export function createFaults(): Faults {
  return { wrap: (service) => service };
}
