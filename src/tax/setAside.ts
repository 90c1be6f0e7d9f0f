import { Temporal } from 'temporal-polyfill';
import { getBusinessDateOffset, isIsoDay, isoDayWeekday } from '@/core/businessDay';
import { round2Money } from '@/core/money';

// How much of its profit a business puts aside for income tax, and when that tax is due. Days are texts such
// as "2025-04-10", so `<` tells which is earlier.

type WeekendRule = 'next_business_day' | 'previous_working_day';
export type TaxDueKind = 'us_1040es' | 'au_payg' | 'uk_jan' | 'uk_jul';

/** A date on which income tax is to be paid. */
export interface TaxDueRow {
  id: string;
  kind: TaxDueKind;
  /** The days of the income that is taxed. Null if the payment isn't for certain days, as in Britain. */
  period: DayRange | null;
  nominalDue: string;
  /** Moved off weekends and holidays. */
  due: string;
  /** "pattern": the usual date, which isn't published yet. */
  status: 'official' | 'pattern';
  sourceUrl: string;
  /** The day on which these dates were last compared with `sourceUrl`. */
  verifiedAt: string;
}

type TaxTopic =
  | 'us_estimated'
  | 'us_se_tax'
  | 'us_1040es'
  | 'au_payg'
  | 'au_medicare'
  | 'uk_deadlines'
  | 'uk_poa'
  | 'uk_ni';

/** A page on which an authority explains a topic. */
export interface TaxSource {
  org: string;
  topic: TaxTopic;
  url: string;
}

export interface SetAsideConfig {
  country: 'US' | 'AU' | 'GB';
  weekendRule: WeekendRule;
  holidays: readonly string[];
  taxYearStart: { month: number; day: number };
  /** The earliest first. */
  dueDates: readonly TaxDueRow[];
  sources: readonly TaxSource[];
  pctMin: number;
  pctMax: number;
}

const SATURDAY = 6;

const isBusinessDay = (day: string, holidays: readonly string[]): boolean =>
  isIsoDay(day) && isoDayWeekday(day) % SATURDAY !== 0 && !holidays.includes(day);

const MOST_DAYS_MOVED = 10;

function shiftDueDate(day: string, rule: WeekendRule, holidays: readonly string[]): string {
  if (!isIsoDay(day)) return day;
  const step = rule === 'next_business_day' ? 1 : -1;
  let moved = day;
  for (let days = 0; days < MOST_DAYS_MOVED && !isBusinessDay(moved, holidays); days += 1) {
    moved = getBusinessDateOffset(moved, step);
  }
  return moved;
}

const VERIFIED_AT = '2026-09-25';

type DueDate = [
  id: string,
  kind: TaxDueKind,
  periodStart: string | null,
  periodEnd: string | null,
  nominalDue: string,
  status: TaxDueRow['status'],
];

const configOf = (
  country: Omit<SetAsideConfig, 'dueDates' | 'pctMin' | 'pctMax'>,
  sourceUrl: string,
  dueDates: readonly DueDate[],
): SetAsideConfig => ({
  ...country,
  pctMin: 0,
  pctMax: 60,
  dueDates: dueDates.map(([id, kind, periodStart, periodEnd, nominalDue, status]) => ({
    id,
    kind,
    period: periodStart && periodEnd ? { start: periodStart, end: periodEnd } : null,
    nominalDue,
    due: shiftDueDate(nominalDue, country.weekendRule, country.holidays),
    status,
    sourceUrl,
    verifiedAt: VERIFIED_AT,
  })),
});

const FORM_1040_ES = 'https://www.irs.gov/forms-pubs/about-form-1040-es';
const PAYG_DATES = 'https://www.ato.gov.au/Business/PAYG-instalments/When-are-PAYG-instalments-due';

export const TAX_SET_ASIDE_CONFIG: Record<SetAsideConfig['country'], SetAsideConfig> = {
  US: configOf(
    {
      country: 'US',
      weekendRule: 'next_business_day',
      holidays: ['2027-01-18', '2028-01-17', '2028-04-17'],
      taxYearStart: { month: 1, day: 1 },
      sources: [
        {
          org: 'IRS.gov',
          topic: 'us_estimated',
          url: 'https://www.irs.gov/businesses/small-businesses-self-employed/estimated-taxes',
        },
        {
          org: 'IRS.gov',
          topic: 'us_se_tax',
          url: 'https://www.irs.gov/businesses/small-businesses-self-employed/self-employment-tax-social-security-and-medicare-taxes',
        },
        { org: 'IRS.gov', topic: 'us_1040es', url: FORM_1040_ES },
      ],
    },
    FORM_1040_ES,
    [
      ['us-2026-q3', 'us_1040es', '2026-06-01', '2026-08-31', '2026-09-15', 'official'],
      ['us-2026-q4', 'us_1040es', '2026-09-01', '2026-12-31', '2027-01-15', 'official'],
      ['us-2027-q1', 'us_1040es', '2027-01-01', '2027-03-31', '2027-04-15', 'pattern'],
      ['us-2027-q2', 'us_1040es', '2027-04-01', '2027-05-31', '2027-06-15', 'pattern'],
      ['us-2027-q3', 'us_1040es', '2027-06-01', '2027-08-31', '2027-09-15', 'pattern'],
      ['us-2027-q4', 'us_1040es', '2027-09-01', '2027-12-31', '2028-01-15', 'pattern'],
      ['us-2028-q1', 'us_1040es', '2028-01-01', '2028-03-31', '2028-04-15', 'pattern'],
    ],
  ),
  AU: configOf(
    {
      country: 'AU',
      weekendRule: 'next_business_day',
      holidays: ['2027-03-01', '2027-04-26', '2028-03-06'],
      taxYearStart: { month: 7, day: 1 },
      sources: [
        { org: 'ATO', topic: 'au_payg', url: PAYG_DATES },
        {
          org: 'ATO',
          topic: 'au_medicare',
          url: 'https://www.ato.gov.au/individuals-and-families/medicare-and-private-health-insurance/medicare-levy',
        },
      ],
    },
    PAYG_DATES,
    [
      ['au-2027-q1', 'au_payg', '2026-07-01', '2026-09-30', '2026-10-28', 'official'],
      ['au-2027-q2', 'au_payg', '2026-10-01', '2026-12-31', '2027-02-28', 'official'],
      ['au-2027-q3', 'au_payg', '2027-01-01', '2027-03-31', '2027-04-28', 'official'],
      ['au-2027-q4', 'au_payg', '2027-04-01', '2027-06-30', '2027-07-28', 'official'],
      ['au-2028-q1', 'au_payg', '2027-07-01', '2027-09-30', '2027-10-28', 'official'],
      ['au-2028-q2', 'au_payg', '2027-10-01', '2027-12-31', '2028-02-28', 'official'],
      ['au-2028-q3', 'au_payg', '2028-01-01', '2028-03-31', '2028-04-28', 'official'],
    ],
  ),
  GB: configOf(
    {
      country: 'GB',
      weekendRule: 'previous_working_day',
      holidays: [],
      taxYearStart: { month: 4, day: 6 },
      sources: [
        {
          org: 'GOV.UK',
          topic: 'uk_deadlines',
          url: 'https://www.gov.uk/self-assessment-tax-returns/deadlines',
        },
        {
          org: 'GOV.UK',
          topic: 'uk_poa',
          url: 'https://www.gov.uk/understand-self-assessment-bill/payments-on-account',
        },
        {
          org: 'GOV.UK',
          topic: 'uk_ni',
          url: 'https://www.gov.uk/self-employed-national-insurance-rates',
        },
      ],
    },
    'https://www.gov.uk/pay-self-assessment-tax-bill',
    [
      ['uk-2027-01', 'uk_jan', null, null, '2027-01-31', 'official'],
      ['uk-2027-07', 'uk_jul', null, null, '2027-07-31', 'official'],
      ['uk-2028-01', 'uk_jan', null, null, '2028-01-31', 'official'],
      ['uk-2028-07', 'uk_jul', null, null, '2028-07-31', 'official'],
    ],
  ),
};

const byCountry = new Map<string, SetAsideConfig>(Object.entries(TAX_SET_ASIDE_CONFIG)).set(
  'UK',
  TAX_SET_ASIDE_CONFIG.GB,
);

/** Null if we know no due dates for the country. */
export const getSetAsideConfig = (country?: string | null): SetAsideConfig | null =>
  byCountry.get(country ?? '') ?? null;

/** Includes a payment that is due today. */
export const upcomingDueRows = (cfg: SetAsideConfig, today: string): TaxDueRow[] =>
  cfg.dueDates.filter(({ due }) => due >= today);

export const nextDueRow = (cfg: SetAsideConfig, today: string): TaxDueRow | null =>
  upcomingDueRows(cfg, today)[0] ?? null;

/** The last payment that was due, if that was at most `days` ago. */
export function recentPastDueRow(cfg: SetAsideConfig, today: string, days = 14): TaxDueRow | null {
  const last = cfg.dueDates.findLast(({ due }) => due < today);
  return last && isIsoDay(today) && today <= getBusinessDateOffset(last.due, days) ? last : null;
}

/** The first and last day. */
export interface DayRange {
  start: string;
  end: string;
}

export function taxYearContaining({ taxYearStart }: SetAsideConfig, day: string): DayRange {
  if (!isIsoDay(day)) return { start: day, end: day };
  const date = Temporal.PlainDate.from(day);
  const sameYear = date.with(taxYearStart);
  const isBefore = Temporal.PlainDate.compare(date, sameYear) < 0;
  const start = isBefore ? sameYear.subtract({ years: 1 }) : sameYear;
  return { start: start.toString(), end: start.add({ years: 1 }).subtract({ days: 1 }).toString() };
}

/** The days whose profit is shown, up to today. */
export interface SetAsideWindows {
  /** The next payment; null if no later date is known. */
  due: TaxDueRow | null;
  /** The days that the next payment is for. */
  period: DayRange | null;
  yearToDate: DayRange;
  /** Whether `period` and `yearToDate` are the same days. */
  sameWindow: boolean;
}

export function setAsideWindows(cfg: SetAsideConfig, today: string): SetAsideWindows {
  const due = nextDueRow(cfg, today);
  const taxYear = taxYearContaining(cfg, due?.period?.end ?? today);
  const upToToday = ({ start, end }: DayRange): DayRange => ({ start, end: end < today ? end : today });
  const yearToDate = upToToday(taxYear);
  if (!due?.period) return { due, period: null, yearToDate, sameWindow: false };
  const period = upToToday(due.period);
  return {
    due,
    period,
    yearToDate,
    sameWindow: period.start === yearToDate.start && period.end === yearToDate.end,
  };
}

/** The typed or stored value as a whole percentage. Null if it is no number, or out of range. */
export function normalisePct(value: unknown, { pctMin, pctMax }: SetAsideConfig): number | null {
  const text = typeof value === 'string' ? value.trim() : value;
  const number = typeof text === 'number' || (typeof text === 'string' && text) ? Number(text) : Number.NaN;
  // Turns -0 into 0.
  const pct = Math.round(number) || 0;
  return Number.isFinite(number) && pct >= pctMin && pct <= pctMax ? pct : null;
}

/** Null until a percentage is chosen. */
export function setAsideAmount(profit: number, pct: number | null): number | null {
  if (pct === null) return null;
  return Number.isFinite(profit) && profit > 0 ? round2Money((profit * pct) / 100) : 0;
}

/** A member's choices in a business, as this phone stores them. */
export interface SetAsideLocal {
  /** Only stored for the owner. */
  pct: number | null;
  /** The owner has changed the percentage, and the backend hasn't confirmed it. */
  pctDirty: boolean;
  remindersOn: boolean;
  /** Whether the member counts the crew's estimated pay as a cost. */
  includeCrewEstimate: boolean;
}

export type ServerPct = { kind: 'row'; pct: number | null } | { kind: 'none' } | { kind: 'unavailable' };

export interface PctResolution {
  pct: number | null;
  /** Send the percentage to the backend. */
  push: boolean;
  /** Store the percentage on this phone. */
  adoptServer: boolean;
}

/** An owner's unsent change wins over the backend's percentage. */
export function resolveSetAsidePct(
  local: Pick<SetAsideLocal, 'pct' | 'pctDirty'>,
  server: ServerPct,
  mayEdit: boolean,
): PctResolution {
  const { pct } = local;
  if (mayEdit && local.pctDirty) return { pct, push: server.kind !== 'unavailable', adoptServer: false };
  if (server.kind === 'row') {
    return { pct: server.pct, push: false, adoptServer: mayEdit && pct !== server.pct };
  }
  return mayEdit
    ? { pct, push: server.kind === 'none' && pct !== null, adoptServer: false }
    : { pct: null, push: false, adoptServer: false };
}
