import { cleanPhone, isLikelyEmail } from '@/clients/form/contactText';
import { noteEmailChange } from '@/clients/saving/emailChange';
import { saveClientColumns } from '@/clients/saving/saveColumns';
import { loadComposerData } from './load';
import type { ComposerClient, ComposerStore, ContactEditor } from './types';

// Adds a client's missing phone or e-mail from within the message composer.

export function openEditor(store: ComposerStore, client: ComposerClient): void {
  const input = (store.get().channel === 'email' ? client.email : client.phone) ?? '';
  store.set({ editor: { client, input, status: 'editing' } });
}

export function changeEditor(store: ComposerStore, patch: Partial<ContactEditor>): void {
  const { editor } = store.get();
  if (editor) store.set({ editor: { ...editor, ...patch } });
}

/** `editor.client` stays: the title needs it while the sheet slides away. */
export async function closeEditor(store: ComposerStore): Promise<void> {
  changeEditor(store, { status: 'closed' });
  await loadComposerData(store);
}

export async function saveContact(store: ComposerStore, onSaved?: () => void): Promise<void> {
  const { editor, channel } = store.get();
  if (!editor || editor.status === 'saving') return;
  const { client, input } = editor;
  const value = channel === 'email' ? input.trim() : cleanPhone(input);
  const isValid = !!value && (channel === 'text' || isLikelyEmail(value));
  if (!isValid) return changeEditor(store, { status: 'failed' });

  const contact = channel === 'email' ? { email: value } : { phone: value };
  // While this saves, the user may close the editor and open it for another client.
  const isStillOpen = () => store.get().editor?.status === 'saving' && store.get().editor?.client === client;
  changeEditor(store, { status: 'saving' });
  try {
    await saveClientColumns(client.id, contact);
  } catch {
    if (isStillOpen()) changeEditor(store, { status: 'failed' });
    return;
  }
  onSaved?.();
  const saved = { ...client, ...contact };
  await noteEmailChange(client.id, client, saved);
  store.set({ clients: store.get().clients.map((each) => (each.id === client.id ? saved : each)) });
  await (isStillOpen() ? closeEditor(store) : loadComposerData(store));
}
