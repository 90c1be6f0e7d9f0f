/** For comparing two addresses. */
export const normaliseEmail = (address?: string | null): string => (address ?? '').trim().toLowerCase();
