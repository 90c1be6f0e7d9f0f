// How the app scores places and days for a job. Lower scores are better. Changes reach phones without an update of the
// app, as phones fetch these weights. The database has its own copies: `t`, `p` and `f` in `private.drive_minutes`,
// `gt` and `go` in `private.room_on`.

export const PLACEMENT_WEIGHTS = {
  /** Driving minutes per kilometre as the crow flies */
  t: 1.4,
  /** Minutes added to a drive, for parking and loading */
  p: 4,
  /** Minutes of a drive from or to an unknown place */
  f: 12,
  /** Penalty for a drive from an unknown place */
  u: 18,
  /** Penalty if the day's work would end after working hours */
  l: 100,
  /** Cost of each day that the client waits */
  d: 12,
  /** Bonus for a neighbouring stop within 3 km */
  k: 12,
  /** Unused, but the app refuses weights without it */
  s: 50,
  /** Penalty if the stop before the job is nearer to home than the job */
  bt: 25,
  /** Penalty if the stop after the job is farther from home than the job */
  ob: 25,
  /** Bonus for the client's preferred weekday */
  pd: 15,
  /** Penalty for a day that runs over its capacity */
  ov: 1500,
  /** Penalty for a day without jobs */
  ed: 25,
  /** If another job is within this many km, the day may run over by `go` minutes */
  gt: 1.2,
  gm: 3.5,
  /** Km within which a near job is worth a bonus: `gb` at 0 km, nothing at `gr` */
  gr: 6,
  gb: -60,
  go: 75,
};
