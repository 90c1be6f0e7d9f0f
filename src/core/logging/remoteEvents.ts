export interface NewRemoteEvent {
  install_id: string;
  session_id: string;
  event_type: 'action' | 'error' | 'status' | 'nav' | 'lifecycle' | 'api_fail';
  event_name: string;
  payload: Record<string, unknown> | null;
  route?: string | null;
}

export function pushRemote(_event: NewRemoteEvent): void {}

/** Sends what it can now. */
export async function flushRemoteEvents(): Promise<void> {}
