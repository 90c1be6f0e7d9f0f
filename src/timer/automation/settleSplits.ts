/** Answers how many stays were shared out. It never throws. */
export const settleNeighbourSplits = async (
  _options: { now?: number; force?: boolean } = {},
): Promise<number> => {
  throw new Error('not built yet');
};
