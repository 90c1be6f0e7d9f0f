import { useState } from 'react';
import { Keyboard } from 'react-native';
import { toastError } from '@/core/dialogs';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId, getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import type { OpenedClientForm } from '../form/useOpening';
import type { ClientValues } from '../form/values';
import type { SavedClient } from '../types';
import { findProblem, type ClientFormProblem } from './checks';
import { createClient } from './createClient';
import { editClient, buildClientEdit } from './editClient';
import { LimitNotSaved, reasonOf } from './failures';
import { type OfferedFields, toClientRecord } from './record';

interface SaveInput extends OfferedFields {
  opening: OpenedClientForm;
  values: ClientValues;
  setSaving: (saving: boolean) => void;
  onClientAdded: (client: SavedClient) => void;
  onClose: () => void;
}

export type ClientSave = ReturnType<typeof useAddClientSave>;

export function useAddClientSave(input: SaveInput) {
  const { opening, values, setSaving } = input;
  const onClientAdded = useStableCallback(input.onClientAdded);
  const onClose = useStableCallback(input.onClose);
  const [last, setLast] = useState<{ opening: OpenedClientForm; problem: ClientFormProblem | null }>();
  const problem = last?.opening === opening ? last.problem : null;

  const handleSave = useStableCallback(async (): Promise<void> => {
    Keyboard.dismiss();
    const is_edit = !!opening.client;
    const found = findProblem(values, opening.client, getCachedCountry());
    setLast({ opening, problem: found });
    if (found?.reason) logger.logEvent('add_client_validation_block', { reason: found.reason, is_edit });
    if (found) return;

    setSaving(true);
    try {
      const client = await saveClient(input);
      // If the form was closed, these calls would affect its next opening.
      if (!client || !opening.isOpen) return;
      onClientAdded(client);
      onClose();
    } catch (failure) {
      const message = explain(failure, is_edit);
      if (opening.isOpen) setLast({ opening, problem: { place: 'saveError', message } });
      else toastError(message);
    } finally {
      setSaving(false);
    }
  });

  const messageAt = (place: ClientFormProblem['place']) =>
    problem?.place === place ? problem.message : null;
  return {
    handleSave,
    /** A new object after each save that fails. */
    problem,
    nameError: messageAt('nameError'),
    emailError: messageAt('emailError'),
    ccEmailError: messageAt('ccEmailError'),
    taxRateError: messageAt('taxRateError'),
    saveError: messageAt('saveError'),
  };
}

/** Null if somebody else has changed the client too, and the user cancels the question which version to keep. */
async function saveClient({ opening, values, ...support }: SaveInput): Promise<SavedClient | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('No user logged in');
  const { client, clientId } = opening;
  if (!client) return createClient({ ...toClientRecord(values, support), id: clientId, user_id: businessId });
  const edit = await buildClientEdit(businessId, client, values, support);
  return editClient(edit, () => (opening.client = { ...client, ...edit.changes }));
}

function explain(failure: unknown, is_edit: boolean): string {
  if (failure instanceof LimitNotSaved) return failure.message;
  logger.logEvent('add_client_save_error', { outcome: 'hard_error', is_edit, reason: reasonOf(failure) });
  return humanizeDbError(failure, t('clientForm.saveFailedGeneric'));
}
