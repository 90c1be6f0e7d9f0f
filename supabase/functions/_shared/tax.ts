import { type Country, normalizeBusinessCountry } from './country.ts';
import { round2Money } from './money.ts';

export interface TaxConfig {
  /** A fraction: 0.1 is 10 %. */
  taxRate: number;
  /** The tax's English name. */
  taxLabel: string;
  taxRegistrationLabel: string;
  taxInvoiceTitle: string;
  taxReceiptTitle: string;
  taxSummaryTitle: string;
  /** The financial year's first month, from 1. */
  fyStartMonth: number;
  /** The financial year's first day, if it isn't the 1st. */
  fyStartDay?: number;
  taxInclusiveDefault: boolean;
  hasTaxFeatures: boolean;
  /** Formats money, distances and dates. */
  currencyLocale: string;
  /** Tax paid on purchases counts against tax collected. */
  taxReclaimable: boolean;
}

const AU: TaxConfig = {
  taxRate: 0.1,
  taxLabel: 'GST',
  taxRegistrationLabel: 'ABN',
  taxInvoiceTitle: 'TAX INVOICE',
  taxReceiptTitle: 'TAX RECEIPT',
  taxSummaryTitle: 'BAS SUMMARY',
  fyStartMonth: 7,
  taxInclusiveDefault: true,
  hasTaxFeatures: true,
  currencyLocale: 'en-AU',
  taxReclaimable: true,
};

const NZ: TaxConfig = {
  taxRate: 0.15,
  taxLabel: 'GST',
  taxRegistrationLabel: 'IRD Number',
  taxInvoiceTitle: 'TAX INVOICE',
  taxReceiptTitle: 'TAX RECEIPT',
  taxSummaryTitle: 'TAX SUMMARY',
  fyStartMonth: 4,
  taxInclusiveDefault: true,
  hasTaxFeatures: true,
  currencyLocale: 'en-NZ',
  taxReclaimable: true,
};

const GB: TaxConfig = {
  taxRate: 0.2,
  taxLabel: 'VAT',
  taxRegistrationLabel: 'VAT Number',
  taxInvoiceTitle: 'VAT INVOICE',
  taxReceiptTitle: 'VAT RECEIPT',
  taxSummaryTitle: 'VAT SUMMARY',
  fyStartMonth: 4,
  fyStartDay: 6,
  taxInclusiveDefault: true,
  hasTaxFeatures: true,
  currencyLocale: 'en-GB',
  taxReclaimable: true,
};

const CA: TaxConfig = {
  taxRate: 0.05,
  taxLabel: 'GST/HST',
  taxRegistrationLabel: 'BN/GST Number',
  taxInvoiceTitle: 'INVOICE',
  taxReceiptTitle: 'RECEIPT',
  taxSummaryTitle: 'TAX SUMMARY',
  fyStartMonth: 1,
  taxInclusiveDefault: false,
  hasTaxFeatures: true,
  currencyLocale: 'en-CA',
  taxReclaimable: true,
};

const US: TaxConfig = {
  taxRate: 0,
  taxLabel: 'Sales Tax',
  taxRegistrationLabel: 'Tax ID (EIN)',
  taxInvoiceTitle: 'INVOICE',
  taxReceiptTitle: 'RECEIPT',
  taxSummaryTitle: 'TAX SUMMARY',
  fyStartMonth: 1,
  taxInclusiveDefault: false,
  hasTaxFeatures: true,
  currencyLocale: 'en-US',
  taxReclaimable: false,
};

const CONFIGS: Record<Country, TaxConfig> = { AU, NZ, GB, CA, US };

/** `percent` replaces the country's own rate. Without a country, `percent` is ignored. */
export function getTaxConfig(country?: string | null, percent?: number | null): TaxConfig {
  if (!country) return AU;
  const config = CONFIGS[normalizeBusinessCountry(country) ?? 'AU'];
  return percent && percent > 0 ? { ...config, taxRate: percent / 100 } : config;
}

export function getCurrencySymbol(country?: string | null): string {
  if (country === 'GB') return '£';
  return ['IE', 'DE', 'FR'].includes(country ?? '') ? '€' : '$';
}

/** Only in Australia and New Zealand can a client or an invoice be marked tax-free. */
export const allowsTaxFree = (country?: string | null): boolean =>
  ['AU', 'NZ'].includes(country?.toUpperCase() ?? '');

export interface TaxSplit {
  subtotal: number;
  /** The country's own tax, whatever it is called there. */
  gst: number;
  secondaryTax: number;
  total: number;
}

/** Rates are fractions. Neither tax is charged on the other. */
export function splitTax(amount: number, rate: number, secondRate: number, isIncluded: boolean): TaxSplit {
  const base = round2Money(amount);
  const beforeTax = isIncluded ? amount / (1 + rate + secondRate) : amount;
  const gst = round2Money(beforeTax * rate);
  const secondaryTax = round2Money(beforeTax * secondRate);
  return isIncluded
    ? { subtotal: round2Money(base - gst - secondaryTax), gst, secondaryTax, total: base }
    : { subtotal: base, gst, secondaryTax, total: round2Money(base + gst + secondaryTax) };
}
