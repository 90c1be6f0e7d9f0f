/** Ignores capitals and outer blanks in a service's name. `private.service_key` does the same. */
export const serviceNameKey = (name?: string | null): string => (name ?? '').trim().toLowerCase();
