// A phone may get a newer app before its region's table `time_entries` has the columns `source` and `auto_clock_out`.

interface Refusal {
  code?: string;
  message?: string;
  details?: string;
  hint?: string;
}

export function isMissingClockColumn(failure: unknown): boolean {
  const { code, message, details, hint } = (failure ?? {}) as Refusal;
  if (code !== 'PGRST204' && code !== '42703') return false;
  return /\b(source|auto_clock_out)\b/.test(`${message} ${details} ${hint}`);
}

export function withoutClockColumns<Row extends object>(row: Row): Omit<Row, 'source' | 'auto_clock_out'> {
  const { source: _source, auto_clock_out: _auto, ...rest } = row as Row & Record<string, unknown>;
  return rest as Omit<Row, 'source' | 'auto_clock_out'>;
}
