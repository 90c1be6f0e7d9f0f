/*
 * Holds the form for a new member and takes it through to a working login. The input is checked,
 * the account is created, a rate is set if there is one, and then the list is reloaded and the
 * login sheet opens. The steps after creation are kept apart from those before it, because a
 * failure there must not look as if nobody was added.
 */
import { useState } from 'react';
import { z } from 'zod';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastError } from '@/core/dialogs';
import { setCachedHasOperators } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { pickNextCrewColor } from '@/run/cards/crewColors';
import { hasFieldCrew } from '@/core/teamDirectory';
import { type FormIssue, mapCreateOperatorError, validateCreateOperatorForm } from './accountForm';
import { createMember, type NewMember } from './logins';
import { readRate } from './rate';
import { setFirstRate } from './teamData';
import type { Sheets } from './useSheets';
import type { Team } from './useTeam';

/**
 * A reply without an id is accepted and merely skips the rate. A body that isn't an object throws,
 * which by then counts as a failure after creation.
 */
const Created = z.object({ operator_id: z.string().nullish() });

const EMPTY = { name: '', password: '', teamLabel: '', rate: '' };
type Details = typeof EMPTY;
type Issues = Partial<Record<FormIssue['field'], string>>;

export type AddMember = ReturnType<typeof useAddMember>;

/** The form for a new member. It keeps what was typed until the member is added. */
export function useAddMember(sheets: Sheets, { businessId, members, reload }: Team) {
  const [role, setRole] = useState<NewMember['account_role']>('operator');
  const [details, setDetails] = useState(EMPTY);
  const [issues, setIssues] = useState<Issues>({});
  const [isBusy, whileBusy] = useBusy();
  // Replaces all earlier issues, so one submission shows one problem at a time.
  const tell = ({ field, key, vars }: FormIssue) => setIssues({ [field]: t(key, vars) });

  async function add(): Promise<void> {
    const { name, password, teamLabel, rate } = details;
    setIssues({});
    const issue = validateCreateOperatorForm(name, password, teamLabel.trim());
    if (issue) {
      tell(issue);
      return;
    }
    const account = { account_type: 'crew', account_role: role };
    logger.logEvent('team_operator_add_attempt', account);
    // Tells the catch below on which side of the creation an error arose. An error in the form
    // would invite the user to submit again and add the member twice.
    let isCreated = false;
    try {
      // Name and label are trimmed, but the password goes out exactly as typed. Colours of
      // inactive members are left out, so they can be given to somebody new.
      const reply = await createMember({
        name: name.trim(),
        email: null,
        password,
        team_label: teamLabel.trim() || null,
        is_crew_account: true,
        color: pickNextCrewColor(members.filter((one) => one.is_active).map(({ color }) => color)),
        account_role: role,
      });
      if (!reply.isDone) {
        tell(mapCreateOperatorError(reply.body, reply.status));
        logger.logEvent('team_operator_add_fail', { ...account, status: reply.status });
        return;
      }
      isCreated = true;
      const { operator_id } = Created.parse(reply.body);
      const hourlyRate = readRate(rate);
      // If this fails, the list shows the member without a rate.
      if (hourlyRate !== null && operator_id && businessId) {
        await setFirstRate(businessId, operator_id, hourlyRate);
      }

      // Clearing the form here doesn't affect the steps below: name, password and role are still
      // the values this call started with.
      sheets.close();
      setDetails(EMPTY);
      setRole('operator');
      // Looks at the list from before the addition, so the new member can't count as their own
      // predecessor.
      const isFirst = !hasFieldCrew(members);
      logger.logEvent('team_operator_add_success', { ...account, is_first_operator: isFirst });
      await reload();
      if (isFirst && role === 'operator') {
        setCachedHasOperators(true);
        logger.logEvent('crew_mode_activated', { account_type: 'crew' });
      }
      // Comes after the form is cleared, so this is where the password is handed on for the owner
      // to see.
      sheets.open('login', { login: { name: name.trim(), password } });
    } catch (error) {
      logger.logEvent('team_operator_add_fail', { ...account, reason: messageOf(error).slice(0, 80) });
      if (isCreated) toastError(t('team.addMemberCreatedRefresh'));
      else tell(mapCreateOperatorError(error));
    }
  }

  return {
    role,
    setRole,
    details,
    issues,
    isBusy,
    // Clears only the issue of the field being edited.
    type: (field: keyof Details, text: string) => {
      setDetails((before) => ({ ...before, [field]: text }));
      setIssues((before) => ({ ...before, [field]: undefined }));
    },
    // Old issues go, but the typed details stay.
    open: () => {
      setIssues({});
      sheets.open('add');
    },
    add: () => whileBusy(add),
  };
}
