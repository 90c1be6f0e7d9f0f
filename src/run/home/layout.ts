/** If true, the home screen has a week view in its panel, and its cards can be smaller. */
export const HOME_NEW_LAYOUT: boolean = false;

/** Shows an icon in place of the run's map. */
export const MAP_DEBUG_DISABLED: boolean = false;
