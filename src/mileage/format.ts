/*
 * Turns the log's raw values into the text its screens show. Distances pass through `readDecimal`
 * and are converted from miles to the country's unit, except for the odometer and whole-distance
 * formatters, whose input is in that unit already. The country sets the unit, currency and number
 * style, while `t` supplies the words. The labels, deduction texts and trip reasons further down
 * are built on these formatters, and nothing here keeps state.
 */
import { isIsoDay } from '@/core/businessDay';
import { round2Money } from '@/core/money';
import { dayInWords, timeOfDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import { getCurrencySymbol, getTaxConfig } from '@/i18n/tax';
import { rateLabel } from '@/utils/mileage/rates';
import type { MileageTrip, TripClass } from '@/utils/mileage/records';
import { bandsLabel, type DeductionLine } from '@/utils/mileage/totals';
import { type PhoneStop, stopsInTrip } from '@/utils/mileage/tripStops';
import { distanceUnit, milesToUnit, readDecimal } from '@/utils/mileage/units';

// How the mileage log's screens write distances, money and days. The country is the business's.

type Country = string | null | undefined;
/** In miles, as the backend returns them */
type Miles = number | string | null | undefined;

/**
 * Separators follow the country's currency locale and not the app's language.
 */
const inNumbers = (value: number, country: Country, digits: Intl.NumberFormatOptions = {}): string =>
  value.toLocaleString(getTaxConfig(country).currencyLocale, digits);

/** "20.12" for 12.5 miles in Australia. Empty without a distance. */
function formatDistanceValue(miles: Miles, country: Country): string {
  const distance = readDecimal(miles);
  if (distance === null) return '';
  // At least one decimal and at most two: 2 becomes "2.0" and 3.456 becomes "3.46".
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 2 };
  return inNumbers(milesToUnit(distance, distanceUnit(country)), country, digits);
}

/** "20.12 km" for 12.5 miles in Australia. Empty without a distance. */
export function formatDistance(miles: Miles, country: Country): string {
  const value = formatDistanceValue(miles, country);
  // An empty value is returned as it is, so that a unit never stands alone.
  return value && `${value} ${distanceUnit(country)}`;
}

/**
 * The fallback is for a missing or unreadable distance, for which `formatDistance` returns an
 * empty string.
 */
export const formatDistanceOrZero = (miles: Miles, country: Country): string =>
  formatDistance(miles, country) || `0 ${distanceUnit(country)}`;

/** "12,345 km". Odometer readings are stored in the country's unit. */
export const formatOdometer = (reading: number, country: Country): string =>
  Number.isFinite(reading)
    ? `${inNumbers(reading, country, { maximumFractionDigits: 1 })} ${distanceUnit(country)}`
    : '';

/** "161 km" of a distance that is in the country's unit already */
export const formatWholeDistance = (distance: number, country: Country): string =>
  `${inNumbers(Math.round(distance), country)} ${distanceUnit(country)}`;

/** "$1,235" */
export const formatWholeMoney = (amount: number, country: Country): string =>
  getCurrencySymbol(country) + inNumbers(Math.round(amount), country);

/** "$1,234.50" */
export const formatMoney = (amount: number, country: Country): string =>
  getCurrencySymbol(country) + inNumbers(round2Money(amount), country, { minimumFractionDigits: 2 });

/**
 * The keys are just names that callers pass. What is shown depends on the options beside them, so
 * a new pattern needs its own entry here.
 */
const DAY_PATTERNS = {
  'ccc d LLL': { weekday: 'short', day: 'numeric', month: 'short' },
  'ccc d LLL yyyy': { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' },
  'd LLL yyyy': { day: 'numeric', month: 'short', year: 'numeric' },
  'd LLL': { day: 'numeric', month: 'short' },
  LLLL: { month: 'long' },
} as const;

/** "Thu 10 Apr" of a day such as "2025-04-10". An invalid day is returned unchanged. */
export const formatDay = (
  day: string,
  country: Country,
  pattern: keyof typeof DAY_PATTERNS = 'ccc d LLL',
): string => (isIsoDay(day) ? dayInWords(day, DAY_PATTERNS[pattern], getDateLocale(country)) : day);

/** "Thu 10 Apr, 9:05 am to 9:20 am" */
export function formatStopWindow(stop: PhoneStop, tz: string, country: Country): string {
  // Only the clock times are moved to `tz`. The day is taken from the stop's own `date`, which
  // must already be the day in that zone.
  const time = (instant: string) => timeOfDay(instant, tz, getDateLocale(country));
  const { date, startedAt, endedAt } = stop;
  return t('mileage.stopWindow', {
    day: formatDay(date, country),
    from: time(startedAt),
    to: time(endedAt),
  });
}

/** "45 min" or "2 h 5 min" */
export function formatStopDuration(durationMinutes: number): string {
  // Rounding comes before the split into hours, so 59.6 becomes 60 and reads "1 h 0 min". Negative
  // lengths count as 0.
  const minutes = Math.max(0, Math.round(durationMinutes));
  return minutes < 60
    ? t('mileage.stopMinutes', { minutes })
    : t('mileage.stopHours', { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

/** In the order of the form's choices */
export const TRIP_CLASSES = ['business', 'commuting', 'personal'] as const satisfies TripClass[];

/**
 * Business is left out on purpose of the lookup: `classLabel` falls back to it for null and for
 * any class not listed here.
 */
const CLASS_KEYS = new Map<string, TextKey>([
  ['commuting', 'mileage.classCommuting'],
  ['personal', 'mileage.classPersonal'],
]);

export const classLabel = (tripClass?: string | null): string =>
  t(CLASS_KEYS.get(tripClass ?? '') ?? 'mileage.classBusiness');

/**
 * Works like the classes above: null and unlisted methods are labelled as a road distance.
 */
const METHOD_KEYS = new Map<string, TextKey>([
  ['recorded', 'mileage.methodRecorded'],
  ['manual', 'mileage.methodManual'],
]);

/** Where the trip's distance comes from */
export const methodLabel = (method?: string | null): string =>
  t(METHOD_KEYS.get(method ?? '') ?? 'mileage.methodLookup');

type TripEnds = Pick<MileageTrip, 'from_kind' | 'from_label' | 'to_kind' | 'to_label'>;

/**
 * `end` is not included, since `placeLabel` gives it wording of its own.
 */
const isStartPlace = (kind: string): boolean => kind === 'start' || kind === 'home';

/** "From 5 Home Road", "Back to 5 Home Road", or just the place */
export function placeLabel(trip: TripEnds, side: 'from' | 'to'): string {
  const kind = trip[`${side}_kind`];
  // `||` and not `??`, because an empty label must fall back as well.
  const place = trip[`${side}_label`] || t('mileage.startLocation');
  // Checked before the side, so an `end` place reads "Back to …". A `home` destination keeps its
  // bare label, because the "From" wording is only for the `from` side.
  if (kind === 'end') return t('mileage.toHome', { place });
  return side === 'from' && isStartPlace(kind) ? t('mileage.fromHome', { place }) : place;
}

/** "Mileage deduction: 12.5 mi × 70¢/mi = $8.75" */
export function deductionText(line: DeductionLine, country: Country): string {
  const unit = distanceUnit(country);
  const amount = formatMoney(line.amount, country);
  const distance = (miles: number) => formatDistance(miles, country);
  // With several rates, each band is written with its own distance and rate. A single band needs
  // only the line's total, as in 12.5 mi × 70¢/mi.
  return line.bands.length > 1
    ? t('mileage.deductionBands', { bands: bandsLabel(line.bands, distance, unit), amount })
    : t('mileage.deductionLine', { miles: distance(line.miles), rate: rateLabel(line.rates, unit), amount });
}

/**
 * Decided by the number of trips and not by the amount, so a line with trips is still written out
 * if it comes to zero.
 */
export const deductionOrNone = (line: DeductionLine, country: Country): string =>
  line.trips > 0 ? deductionText(line, country) : t('mileage.noDeduction');

/** Why an automatic trip counts as it does. Null for one that was added by hand. */
export function tripReason(trip: MileageTrip, stops: readonly PhoneStop[], country: Country): string | null {
  if (trip.source !== 'auto') return null;
  const { method, classification } = trip;
  const isBusiness = classification === 'business';
  const recorded = readDecimal(trip.miles_recorded);
  const counted = readDecimal(trip.miles_counted);
  // Stops at a job are expected on a work trip, so they never explain missing miles.
  const detours = stopsInTrip(trip, stops).filter(({ purpose }) => purpose !== 'job');

  // Only a trip counted by road distance can leave recorded miles out: 12 recorded and 10 counted
  // gives 2. If more was counted than recorded, the result is negative and the block below is
  // skipped.
  const leftOut = method === 'lookup' && recorded !== null && counted !== null ? recorded - counted : 0;
  if (leftOut > 0) {
    const distance = formatDistance(leftOut, country);
    // One personal stop is enough to name the whole difference a personal detour, even if other
    // stops are unconfirmed.
    if (detours.some(({ purpose }) => purpose === 'personal')) {
      return t('mileage.reasonPersonal', { distance });
    }
    // A stop without a purpose counts as unconfirmed, like one marked `trip`. If only supplies
    // stops are found, neither reason applies and the checks go on below.
    if (detours.some(({ purpose }) => !purpose || purpose === 'trip')) {
      return t('mileage.reasonUnconfirmed', { distance });
    }
  }

  const supplies = detours.find(({ purpose }) => purpose === 'supplies');
  if (supplies && method === 'recorded') {
    return supplies.label
      ? t('mileage.reasonSupplies', { place: supplies.label })
      : t('mileage.reasonSuppliesNoPlace');
  }

  if (isStartPlace(trip.from_kind)) {
    return t(isBusiness ? 'mileage.reasonHomeFirstBusiness' : 'mileage.reasonHomeFirstCommute');
  }
  // Reached when a recording exists but the road distance was used, and no stop or start from home
  // has explained the trip first.
  if (method === 'lookup' && recorded !== null) {
    return t('mileage.reasonNeedsLook', { distance: formatDistance(recorded, country) });
  }
  if (trip.to_kind === 'end') {
    return t(isBusiness ? 'mileage.reasonLastHomeBusiness' : 'mileage.reasonLastHomeCommute');
  }
  return t('mileage.reasonBetweenJobs');
}
