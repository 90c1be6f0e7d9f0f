export function initCrashReporting(): void {}

export function captureError(_error: unknown, _extra?: Record<string, unknown>): void {}

export const looksLikeError = (_title?: string, _message?: string): boolean => false;

/** Answers whether it was logged. */
export const reportUserVisibleError = (
  _surface: 'dialog' | 'toast',
  _title?: string,
  _message?: string,
  _now = Date.now(),
): boolean => false;

export const reportAccessToken = async (
  _getSession: () => Promise<unknown>,
  _ms = 8000,
): Promise<string | null> => null;
