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

/** "January 5, 2026" or "5 de enero de 2026". Returns any other text unchanged. */
export function formatContractDate(day: string, language: string | null | undefined): string {
  // Avoids `Temporal`, which would make the client's page load a tenth slower.
  const date = new Date(`${day}T00:00Z`);
  if (Number.isNaN(date.getTime()) || date.toISOString().slice(0, 10) !== day) return day;
  const [number, month, year] = [date.getUTCDate(), date.getUTCMonth(), date.getUTCFullYear()];
  return language === 'es'
    ? `${number} de ${CONTRACT_MONTH_NAMES.es[month]} de ${year}`
    : `${CONTRACT_MONTH_NAMES.en[month]} ${number}, ${year}`;
}

/** "$1,200.00", in both languages. */
export function formatContractMoney(cents: number, symbol: string): string {
  const rounded = Number.isFinite(cents) ? Math.round(cents) : 0;
  const whole = String(Math.floor(Math.abs(rounded) / 100)).replace(/\B(?=(\d{3})+$)/g, ',');
  const rest = String(Math.abs(rounded) % 100).padStart(2, '0');
  return `${rounded < 0 ? '-' : ''}${symbol}${whole}.${rest}`;
}
