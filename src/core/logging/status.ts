export interface StatusOptions {
  cause?: { category: 'system' | 'network' | 'user_action' | 'error'; detail?: string };
  correlationId?: string;
  requestId?: string;
  extra?: Record<string, unknown>;
}

const values = new Map<string, string>();

export const StatusTracker = {
  setStatus(key: string, to: string, _options?: StatusOptions): void {
    values.set(key, to);
  },
  getStatus: (key: string) => values.get(key),
};
