/** "Ada" of "Ada Fern". Empty without a name. */
export const firstNameOf = (name?: string | null): string => name?.trim().split(/\s+/)[0] ?? '';
