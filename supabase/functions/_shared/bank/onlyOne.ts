/** The list's item if it is the only one. Two likely matches are as good as none. */
export const onlyOne = <T>(items: readonly T[]): T | undefined => (items.length === 1 ? items[0] : undefined);
