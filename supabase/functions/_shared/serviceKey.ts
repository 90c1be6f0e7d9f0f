/** The same service is typed with other capitals and blanks. The database has `private.service_key`. */
export const serviceKey = (name?: string | null): string => (name ?? '').trim().toLowerCase();
