import { parseIsoDay } from './days.ts';

const CONTRACT_MONTH_NAMES = {
  en: [
    'January',
    'February',
    'March',
    'April',
    'May',
    'June',
    'July',
    'August',
    'September',
    'October',
    'November',
    'December',
  ],
  es: [
    'enero',
    'febrero',
    'marzo',
    'abril',
    'mayo',
    'junio',
    'julio',
    'agosto',
    'septiembre',
    'octubre',
    'noviembre',
    'diciembre',
  ],
};

/** "January 5, 2026" or "5 de enero de 2026". What is no day comes back as it is. */
export function formatContractDate(day: string, language: string | null | undefined): string {
  const date = parseIsoDay(day);
  if (!date) return day;
  return language === 'es'
    ? `${date.day} de ${CONTRACT_MONTH_NAMES.es[date.month - 1]} de ${date.year}`
    : `${CONTRACT_MONTH_NAMES.en[date.month - 1]} ${date.day}, ${date.year}`;
}

/** "$1,200.00", in both languages. */
export function formatContractMoney(cents: number, symbol: string): string {
  const rounded = Number.isFinite(cents) ? Math.round(cents) : 0;
  const whole = String(Math.floor(Math.abs(rounded) / 100)).replace(/\B(?=(\d{3})+$)/g, ',');
  const rest = String(Math.abs(rounded) % 100).padStart(2, '0');
  return `${rounded < 0 ? '-' : ''}${symbol}${whole}.${rest}`;
}
