/** How long the drives between some points take. */
export interface RoadTable {
  /** Seconds from point to point, a row for each start. A drive that isn't known may be missing. */
  durations: (number | null)[][];
  distances: (number | null)[][] | null;
  /** Drives that are known; at least one */
  knownPairs: number;
  fetchedElements: number;
  /** The server may look up no more drives for now. */
  budgetHit: boolean;
}
