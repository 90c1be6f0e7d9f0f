/*
 * Turns plans and saved drafts into the editor's form, and the form into contract terms. newForm
 * or formOfDraft makes the form, changeForm applies edits, and templateTerms or uploadTerms
 * derives the terms; each returns a new object and leaves its input as it was. Schedule and price
 * have three sources in a fixed order: a linked plan, then the draft's saved values, then the
 * fields. The form holds the price as text, the terms hold it in cents.
 */
import { quoteAmounts, type TaxParties } from '@/invoicing/quotes/quotePricing';
import type { SavedClient } from '@/clients/types';
import { getBusinessToday } from '@/core/businessDay';
import { currencySymbol, fromCents, toCents, twoDecimals, withDecimalPoint } from '@/core/money';
import { getLanguage, t } from '@/i18n/messages';
import { addresseeOf, billingEmailOf } from '../../../../supabase/functions/_shared/documents/records';
import { contractEndDate, contractMonths } from '../../../../supabase/functions/_shared/contracts/days';
import { formatContractMoney } from '../../../../supabase/functions/_shared/contracts/format';
import { serviceStateFor } from '../../../../supabase/functions/_shared/contracts/serviceState';
import {
  askedCentsOf,
  CONTRACT_TEMPLATE_ID,
  type ContractLanguage,
  paymentCount,
  type PlanTerms,
  type TemplateTerms,
  termsFromPlan,
  totalCentsOf,
  type UploadTerms,
} from '../../../../supabase/functions/_shared/contracts/terms';
import { estimateVisits } from '../../../../supabase/functions/_shared/contracts/visits';
import type { ContractPlanSeed } from '../../types';
import type { Contract } from '../contractRow';
import type { BusinessDetails } from './businessDetails';

// The editor's form, and the terms made from it.

export interface ContractForm {
  /**
   * Gives way to the linked plan's service type, if that has one.
   */
  service: string;
  frequency: string;
  startDate: string;
  /**
   * Whole months, from which the end date is counted. A draft's exact end date is kept in drafted,
   * as a number of months can't always express it.
   */
  months: number;
  priceBasis: PlanTerms['priceBasis'];
  /** The field's text. */
  price: string;
  included: string;
  excluded: string;
  noticeDays: number;
  address: string;
  /**
   * Becomes sellerSignedName in the terms, or null if blank.
   */
  sellerName: string;
  extraTerms: string;
  language: ContractLanguage;
  /** Schedule and price come from the seasonal plan. */
  isLinked: boolean;
  /** The saved draft's schedule and price. Null once the user changes them, or links or unlinks the plan. */
  drafted: PlanTerms | null;
  /** The title of the business's own PDF. */
  title: string;
}

/** Whom and what the contract is about. */
export interface Subject {
  /**
   * Needed for the terms, which take the party and the tax settings from it, but not for making a
   * form.
   */
  business: BusinessDetails;
  client: SavedClient;
  plan: ContractPlanSeed | null;
}

/**
 * For new forms, and for drafts whose dates give no number of months.
 */
const USUAL_MONTHS = 6;

/**
 * Null both without a plan and for a plan that can't be read, so callers needn't tell the two
 * apart.
 */
export const planTermsOf = (plan: ContractPlanSeed | null): PlanTerms | null => plan && termsFromPlan(plan);

/**
 * A readable plan links the form at once. Its start and price are copied into the fields as well,
 * so they are there if the user unlinks; the length isn't, and stays at 6 months.
 */
export function newForm({ client, plan }: Omit<Subject, 'business'>): ContractForm {
  const planned = planTermsOf(plan);
  return {
    service: plan?.service_type ?? '',
    frequency: planned?.frequency ?? 'Weekly',
    startDate: planned?.startDate ?? getBusinessToday(),
    months: USUAL_MONTHS,
    priceBasis: 'per_month',
    price: planned ? priceText(planned.priceCents) : '',
    included: '',
    excluded: '',
    noticeDays: 30,
    address: client.address_text?.trim() ?? '',
    sellerName: '',
    extraTerms: '',
    language: getLanguage(),
    isLinked: !!planned,
    drafted: null,
    title: '',
  };
}

/** Null for a draft of another template, or of the business's own PDF. */
export function formOfDraft(
  draft: Contract,
  { client, plan }: Omit<Subject, 'business'>,
): ContractForm | null {
  const { terms, seasonal_plan_id } = draft;
  if (terms?.template !== CONTRACT_TEMPLATE_ID) return null;
  // Made without the plan on purpose: gaps in the draft are filled with neutral defaults and not
  // with figures of a plan it may not belong to.
  const blank = newForm({ client, plan: null });
  // These defaults apply to undefined only. Without an end date the contract ends on the day it
  // starts.
  const { frequency = blank.frequency, startDate = blank.startDate, endDate = startDate } = terms;
  const { priceBasis = blank.priceBasis, priceCents = 0, totalPriceCents } = terms;
  // Linked only if the draft was saved for this very plan and the plan is still readable. The
  // explicit null check keeps a draft without a plan from matching a plan whose id is null too.
  // drafted also holds what the fields can't show, such as the total and the number of payments.
  return {
    ...blank,
    service: terms.serviceDescription ?? '',
    frequency,
    startDate,
    months: contractMonths(startDate, endDate) ?? USUAL_MONTHS,
    priceBasis,
    price: priceText(priceCents),
    included: terms.included ?? '',
    excluded: terms.excluded ?? '',
    noticeDays: terms.noticeDays ?? blank.noticeDays,
    address: terms.client?.address ?? '',
    sellerName: terms.sellerSignedName ?? '',
    extraTerms: terms.extraTerms ?? '',
    language: terms.language ?? blank.language,
    isLinked: seasonal_plan_id !== null && seasonal_plan_id === plan?.id && !!planTermsOf(plan),
    drafted: {
      frequency,
      startDate,
      endDate,
      priceBasis,
      priceCents,
      totalPriceCents,
      payments: terms.payments ?? null,
      includedVisits: terms.includedVisits ?? null,
      firstBillingDate: terms.firstBillingDate ?? null,
    },
  };
}

/**
 * 22,500 cents become "225.00".
 */
const priceText = (cents: number): string => twoDecimals(fromCents(cents));

/**
 * The fields whose change makes a draft's saved schedule and price obsolete. Any new field that
 * affects them belongs here, or drafted would go on overriding what the user enters. Service is
 * absent, so mending a typo in it changes no figures.
 */
const SCHEDULE_AND_PRICE = ['isLinked', 'frequency', 'startDate', 'months', 'priceBasis', 'price'] as const;

export function changeForm(form: ContractForm, change: Partial<ContractForm>): ContractForm {
  const changed = { ...form, ...change };
  // Compares values, so setting a field to what it already holds keeps drafted. The comparison is
  // with the form just before, not with the draft: going from "225.00" to "250" and back doesn't
  // restore it. Prices are compared as text, so "225" differs from "225.00".
  const isAsDrafted = SCHEDULE_AND_PRICE.every((part) => changed[part] === form[part]);
  return { ...changed, drafted: isAsDrafted ? form.drafted : null };
}

/** Keeps digits, points and commas: some phones' keypads have no point. */
export const cleanPriceText = (text: string): string => text.replace(/[^\d.,]/g, '');

/** 0 for an invalid price. */
const readPriceCents = (typed: string): number => toCents(withDecimalPoint(typed).replaceAll(',', ''));

/** The plan that sets schedule and price. */
export const linkedPlan = (form: ContractForm, plan: ContractPlanSeed | null): ContractPlanSeed | null =>
  form.isLinked && planTermsOf(plan) ? plan : null;

function scheduleAndPrice(form: ContractForm, plan: ContractPlanSeed | null): PlanTerms {
  // A linked plan comes first, so that the contract follows what is billed now, even if the draft
  // was saved with other figures.
  const settled = planTermsOf(linkedPlan(form, plan)) ?? form.drafted;
  if (settled) return settled;
  // From here on the fields count. 2026-03-02 with 6 months ends on 2026-09-01; if no end can be
  // worked out, the start date stands in. Payments and visits stay null, as the form has no fields
  // for them.
  const { frequency, startDate, priceBasis } = form;
  return {
    frequency,
    startDate,
    endDate: contractEndDate(startDate, form.months) ?? startDate,
    priceBasis,
    priceCents: readPriceCents(form.price),
    payments: null,
    includedVisits: null,
    firstBillingDate: startDate,
  };
}

/** The total of an invoice for this price: with tax, but without a card fee, as visits at an agreed price have none. */
const withTax = (priceCents: number, { profile, client }: TaxParties): number =>
  toCents(quoteAmounts(fromCents(priceCents), { profile, client }).total_amount);

/** Whether invoices would now have another total than the draft, for example after the business registered for tax. */
export const isPriceOutdated = ({ terms }: Contract, parties: TaxParties): boolean =>
  !!terms?.priceCents &&
  terms.totalPriceCents === undefined &&
  askedCentsOf(terms) !== withTax(terms.priceCents, parties);

export function templateTerms(form: ContractForm, subject: Subject): TemplateTerms {
  // The || lets a plan with an empty service type fall back to what the user typed.
  const service = linkedPlan(form, subject.plan)?.service_type || form.service;
  const planned = scheduleAndPrice(form, subject.plan);
  // If planned has a total, the condition is false and spreading it adds nothing, so invoicedCents
  // is absent and not undefined. Otherwise it is the price with tax: 4500 cents at 9% give 4905.
  return {
    template: CONTRACT_TEMPLATE_ID,
    ...commonTerms(form, subject),
    ...planned,
    // Terms from a season or its offer already include a total.
    ...(planned.totalPriceCents === undefined && {
      invoicedCents: withTax(planned.priceCents, { profile: subject.business.taxes, client: subject.client }),
    }),
    serviceDescription: service.trim(),
    currencySymbol: currencySymbol(),
    included: form.included.trim(),
    excluded: form.excluded.trim(),
    noticeDays: form.noticeDays,
    extraTerms: form.extraTerms.trim(),
  };
}

/**
 * Has neither price nor end date. The start date is the form's own, whatever a linked plan says.
 */
export const uploadTerms = (form: ContractForm, subject: Subject): UploadTerms => ({
  template: 'upload',
  ...commonTerms(form, subject),
  startDate: form.startDate,
});

/**
 * Name and contact details are read from the client record each time, not from the draft; only the
 * address comes from the form. Blank entries become null. The state is null if the address and the
 * client's record contradict each other.
 */
const commonTerms = (form: ContractForm, { business, client }: Subject) => ({
  language: form.language,
  business: business.party,
  client: {
    name: addresseeOf(client),
    email: billingEmailOf(client) || null,
    phone: client.phone?.trim() || null,
    address: form.address.trim() || null,
    state: serviceStateFor(form.address, client.state),
  },
  sellerSignedName: form.sellerName.trim() || null,
});

/** "$40.00 a month × 6 payments = $240.00". Empty while there is no price. */
export function priceSummary(terms: TemplateTerms): string {
  // Also covers a price that can't be read, as that counts as 0.
  if (terms.priceCents <= 0) return '';
  const money = (cents: number) => formatContractMoney(cents, terms.currencySymbol);
  // The amount that is asked for, so that the summary agrees with the invoices where tax is added.
  const amount = money(askedCentsOf(terms));
  if (terms.priceBasis === 'per_visit') {
    // No total is given here, as the number of visits is only an estimate; it shows as 0 if none
    // can be made.
    const visits = estimateVisits(terms.frequency, terms.startDate, terms.endDate) ?? 0;
    return t('contracts.summaryPerVisit', { amount, visits });
  }
  // Count and total come from the shared helpers and not from the months field, because a plan may
  // bill differently: ten visits in two payments of $225.00 make $450.00.
  return t('contracts.summaryMonthly', {
    amount,
    months: paymentCount(terms),
    total: money(totalCentsOf(terms)),
  });
}
