// How a place for a job is judged. Lower scores are better: penalties are added, bonuses subtracted. Change them
// here to tune which places and days the app suggests: phones ask for them, and start with those of their build.
// `private.room_on` in the database finds room for the visits of series by the same `t`, `p`, `f`, `gt` and `go`.

export const PLACEMENT_WEIGHTS = {
  /** Driving minutes per kilometre as the crow flies */
  t: 1.4,
  /** Minutes that every drive takes besides, for parking and loading */
  p: 4,
  /** Minutes of a drive from or to an unknown place */
  f: 12,
  /** Penalty for such a drive */
  u: 18,
  /** Penalty for a run that ends after closing */
  l: 100,
  /** Cost of each day that the client waits */
  d: 12,
  /** Bonus for a neighbouring stop within 3 km */
  k: 12,
  /** Read by nothing, but part of a complete set */
  s: 50,
  /** Penalty for driving away from home, from a nearer stop */
  bt: 25,
  /** Penalty for driving on to a stop that is farther from home */
  ob: 25,
  /** Bonus for the client's preferred weekday */
  pd: 15,
  /** Penalty for a day that runs over its capacity */
  ov: 1500,
  /** Penalty for a day without jobs */
  ed: 25,
  /** Km to the nearest job within which a day may run over, by `go` minutes */
  gt: 1.2,
  gm: 3.5,
  /** Km within which a near job is worth a bonus: `gb` at 0 km, nothing at `gr` */
  gr: 6,
  gb: -60,
  go: 75,
};
