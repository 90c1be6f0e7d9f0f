import { isFrequency } from '../frequencies.ts';
import { addMonths, contractMonths, daysBetween, parseIsoDay } from './days.ts';
import { stateInCapitals, validServiceState } from './serviceState.ts';
import { stateContractRule } from './stateRules.ts';
import { tidy } from './text.ts';
import { estimateVisits, normalizeContractFrequency, planLastVisit, type PlannedVisits } from './visits.ts';

// The terms of a contract. Members write them into drafts in any form, so check them with `validateContractTerms`
// before you rely on them.

export const CONTRACT_TEMPLATE_ID = 'us_service_v1';

export type ContractLanguage = 'en' | 'es';

export interface ContractParty {
  name: string;
  address: string | null;
  email: string | null;
  phone: string | null;
}

interface ContractClient extends ContractParty {
  /** Two capital letters. The rules of this state hold. */
  state: string | null;
}

/** The terms that a seasonal plan decides. */
export interface PlanTerms {
  frequency: string;
  startDate: string;
  endDate: string;
  priceBasis: 'per_month' | 'per_visit';
  /** Of one monthly installment, or of one visit. */
  priceCents: number;
  /** The season's price. If missing, all installments are equal. */
  totalPriceCents?: number;
  /** Null for one installment in each month of the contract. */
  payments: number | null;
  /** Null for as many as fit between the two dates. */
  includedVisits: number | null;
  firstBillingDate: string | null;
}

export interface TemplateTerms extends PlanTerms {
  template: typeof CONTRACT_TEMPLATE_ID;
  language: ContractLanguage;
  business: ContractParty;
  /** With the address at which the work is done. */
  client: ContractClient;
  serviceDescription: string;
  /** `priceCents` with tax, as on the invoice. Missing for a season, whose price includes tax. */
  invoicedCents?: number;
  currencySymbol: string;
  /** One item a line, as in `excluded`. */
  included: string;
  excluded: string;
  noticeDays: number;
  sellerSignedName: string | null;
  /** Written when the contract is sent. */
  sellerSignedDate?: string;
  /** One paragraph a line. */
  extraTerms: string;
}

/** Terms of a contract whose text is the business's own PDF. */
export interface UploadTerms extends Pick<
  TemplateTerms,
  'language' | 'business' | 'client' | 'sellerSignedName' | 'startDate' | 'sellerSignedDate'
> {
  template: 'upload';
}

export type ContractTerms = TemplateTerms | UploadTerms;

/** The terms of a draft, where any can be missing. */
export type StoredTerms = Partial<Omit<TemplateTerms, 'template' | 'business' | 'client'>> & {
  template?: string;
  business?: Partial<ContractParty> | null;
  client?: Partial<ContractClient> | null;
};

/** The columns of a seasonal plan from which its contract is written. */
export interface PlanForContract extends PlannedVisits {
  service_type?: string | null;
  total_payments?: number | null;
  monthly_amount_cents?: number | null;
  season_total_cents?: number | null;
  billing_day?: number | null;
  payments_made?: number | null;
  next_billing_date?: string | null;
}

export type PlanMismatch =
  | 'unreadable'
  | 'service'
  | 'frequency'
  | 'start_date'
  | 'end_date'
  | 'price'
  | 'payments';

export type TermsProblem =
  | 'business_name'
  | 'business_address'
  | 'business_contact'
  | 'client_name'
  | 'service_address'
  | 'service_state'
  | 'seller_signature'
  | 'service_description'
  | 'frequency'
  | 'start_date'
  | 'end_date'
  | 'price'
  | 'payments'
  | 'notice_days';

const LONGEST_CONTRACT_DAYS = 1830;
const HIGHEST_PRICE_CENTS = 10_000_000;

const isWholeFrom = (least: number, value: unknown, most = Infinity): value is number =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= most;

/** The number of monthly installments; 0 if unknown. */
export const paymentCount = (terms: StoredTerms): number =>
  isWholeFrom(1, terms.payments) ? terms.payments : (contractMonths(terms.startDate, terms.endDate) ?? 0);

/** What the client has to pay each month, or for each visit. */
export const askedCentsOf = ({ invoicedCents, priceCents = 0 }: StoredTerms): number =>
  invoicedCents ?? priceCents;

/** The sum of all monthly installments. */
export const totalCentsOf = (terms: StoredTerms): number =>
  terms.totalPriceCents ?? askedCentsOf(terms) * paymentCount(terms);

/** Null when the plan's figures are incomplete or don't add up. */
export function termsFromPlan(plan: PlanForContract): PlanTerms | null {
  const frequency = normalizeContractFrequency(plan.frequency);
  const startDate = plan.start_date;
  const endDate = planLastVisit(plan);
  const payments = plan.total_payments;
  const priceCents = plan.monthly_amount_cents;
  const paymentsMade = plan.payments_made ?? 0;
  if (!frequency || !startDate || !endDate) return null;
  if (!isWholeFrom(1, payments, 60) || !isWholeFrom(1, priceCents)) return null;
  if (!isWholeFrom(0, paymentsMade, payments)) return null;

  // The last installment may be smaller than the others.
  const totalPriceCents = plan.season_total_cents ?? priceCents * payments;
  if (!isWholeFrom(priceCents * (payments - 1) + 1, totalPriceCents, priceCents * payments)) return null;

  return {
    frequency,
    startDate,
    endDate,
    priceBasis: 'per_month',
    priceCents,
    totalPriceCents,
    payments,
    includedVisits: plan.total_visits!,
    firstBillingDate: addMonths(plan.next_billing_date, -paymentsMade) ?? firstBillingDay(plan, startDate),
  };
}

function firstBillingDay({ billing_day: day }: PlanForContract, startDate: string): string {
  if (!isWholeFrom(1, day, 28)) return startDate;
  const inFirstMonth = `${startDate.slice(0, 8)}${String(day).padStart(2, '0')}`;
  return inFirstMonth < startDate ? addMonths(inFirstMonth, 1)! : inFirstMonth;
}

/** In which points the terms differ from the plan. Only the first is shown. */
export function planMismatches(terms: StoredTerms, plan: PlanForContract): PlanMismatch[] {
  const planned = termsFromPlan(plan);
  if (!planned) return ['unreadable'];
  const service = tidy(plan.service_type).toLowerCase();
  const payments = paymentCount(terms);
  return codesOf<PlanMismatch>([
    ['frequency', normalizeContractFrequency(terms.frequency) !== planned.frequency],
    ['service', service !== '' && service !== tidy(terms.serviceDescription).toLowerCase()],
    ['start_date', terms.startDate !== planned.startDate],
    ['end_date', terms.endDate !== planned.endDate || terms.includedVisits !== planned.includedVisits],
    [
      'price',
      terms.priceBasis !== 'per_month' ||
        askedCentsOf(terms) !== planned.priceCents ||
        totalCentsOf(terms) !== planned.totalPriceCents,
    ],
    ['payments', payments !== planned.payments],
    ['payments', terms.firstBillingDate !== planned.firstBillingDate],
  ]);
}

/** What is missing from the terms of a template contract or wrong in them. Only the first is shown. */
export function validateContractTerms(terms: StoredTerms): TermsProblem[] {
  const { business, client, startDate, endDate } = terms;
  const isBlank = (text: unknown) => tidy(text) === '';
  const days = daysBetween(startDate, endDate);
  return codesOf<TermsProblem>([
    ['business_name', isBlank(business?.name)],
    ['business_address', isBlank(business?.address)],
    [
      'business_contact',
      stateInCapitals(client?.state) === 'CA' && (isBlank(business?.email) || isBlank(business?.phone)),
    ],
    ['client_name', isBlank(client?.name)],
    ['service_address', isBlank(client?.address)],
    ['service_state', !validServiceState(client?.state)],
    [
      'seller_signature',
      stateContractRule(client?.state).sellerSignatureRequired && isBlank(terms.sellerSignedName),
    ],
    ['service_description', isBlank(terms.serviceDescription)],
    ['frequency', !isFrequency(terms.frequency)],
    ['start_date', !parseIsoDay(startDate)],
    ['end_date', !parseIsoDay(endDate) || (days !== null && (days < 0 || days > LONGEST_CONTRACT_DAYS))],
    ['price', !isWholeFrom(1, terms.priceCents, HIGHEST_PRICE_CENTS)],
    ['price', terms.totalPriceCents != null && !isWholeFrom(1, terms.totalPriceCents)],
    ['price', terms.invoicedCents != null && !isWholeFrom(1, terms.invoicedCents)],
    ['payments', terms.payments != null && !isWholeFrom(1, terms.payments, 60)],
    [
      'end_date',
      terms.includedVisits != null &&
        terms.includedVisits !== estimateVisits(terms.frequency, startDate, endDate),
    ],
    ['payments', terms.priceBasis === 'per_month' && !parseIsoDay(terms.firstBillingDate || startDate)],
    ['notice_days', !isWholeFrom(0, terms.noticeDays, 90)],
  ]);
}

const COVER_PROBLEMS: TermsProblem[] = [
  'business_name',
  'business_address',
  'business_contact',
  'service_address',
  'service_state',
  'seller_signature',
];

/** What is missing or wrong on the cover of the business's own PDF. The PDF has all other terms. */
export const validateUploadTerms = (terms: StoredTerms): TermsProblem[] =>
  validateContractTerms(terms).filter((problem) => COVER_PROBLEMS.includes(problem));

const codesOf = <Code>(checks: [Code, boolean][]): Code[] =>
  checks.filter(([, holds]) => holds).map(([code]) => code);
