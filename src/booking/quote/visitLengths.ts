/**
 * Lengths of a site visit in minutes; the default is among them.
 */
export const SITE_VISIT_MINUTE_OPTIONS = [15, 30, 45, 60] as const;
export const SITE_VISIT_DEFAULT_MINUTES = 30;
