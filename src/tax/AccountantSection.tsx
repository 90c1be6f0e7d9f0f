import { memo, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { suggestEmailCorrection } from '@/app/ui/emailCorrection';
import { EmailSuggestion } from '@/app/ui/EmailSuggestion';
import { EmailField, Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog } from '@/core/dialogs';
import { currentBusinessId, getCachedCountry } from '@/core/identity';
import { isDuplicateKey } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { mediumDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { taxName } from '@/i18n/tax';
import { isEmailAddress } from '../../supabase/functions/_shared/emailAddress';
import { fetchInvitations, type Invitation, inviteAccountant, revokeInvitation } from './accountantData';

/** The accountants who may read the business's books, and a form to invite one. For the owner. */
export const AccountantSection = memo(function AccountantSection() {
  useLanguage();
  const texts = useTextStyles();
  const { data, failure, reload } = useLoad(fetchInvitations, []);
  if (!data && !failure) return <ActivityIndicator aria-label={t('common.loading')} />;

  const invitations = data ?? [];
  return (
    <View style={styles.section}>
      <Text style={texts.body}>{t('settings.accountantDesc', { tax: taxName(getCachedCountry()) })}</Text>
      <Text style={texts.hint}>
        {t('settings.accountantLoginHint', { address: `${buildSettings.siteUrl()}/accountant` })}
      </Text>
      {failure ? <RetryRow message={failure} onRetry={reload} /> : null}
      {invitations.map((invitation) => (
        <InvitationRow key={invitation.id} {...invitation} onRevoked={reload} />
      ))}
      <InviteForm hasOthers={invitations.length > 0} onTried={reload} />
    </View>
  );
});

interface RowProps extends Invitation {
  onRevoked: () => void;
}

function InvitationRow({ id, accountant_email, accountant_name, invited_at, onRevoked }: RowProps) {
  const texts = useTextStyles();
  const { textSecondary } = useTheme();
  const name = accountant_name || accountant_email;
  const invitedOn = getIsoDateInTz(resolveBusinessTz(), invited_at);

  async function revoke(): Promise<void> {
    const isSure = await confirmDialog({
      title: t('settings.revokeAccess'),
      message: t('settings.revokeAccessBody', { name }),
      confirmText: t('settings.revoke'),
      destructive: true,
    });
    if (!isSure) return;
    // After a failure, the accountant simply stays in the list.
    await revokeInvitation(id).then(onRevoked, () => {});
  }

  return (
    <View style={styles.row}>
      <Icon name="person-outline" size={22} color={textSecondary} />
      <View style={styles.words}>
        <Text style={texts.label}>{name}</Text>
        {accountant_name ? <Text style={texts.hint}>{accountant_email}</Text> : null}
        <Text style={texts.hint}>{t('settings.accountantInvitedOn', { date: mediumDay(invitedOn) })}</Text>
      </View>
      <Button variant="danger" label={t('settings.revoke')} onPress={() => void revoke()} />
    </View>
  );
}

function InviteForm({ hasOthers, onTried }: { hasOthers: boolean; onTried: () => void }) {
  const texts = useTextStyles();
  const businessId = currentBusinessId();
  const [email, setEmail] = useState('');
  const [name, setName] = useState('');
  const [error, setError] = useState('');
  const [isSending, whileSending] = useBusy();
  const suggestion = suggestEmailCorrection(email);

  async function invite(): Promise<void> {
    if (!isEmailAddress(email.trim())) return setError(t('settings.enterValidEmail'));
    setError('');
    try {
      await inviteAccountant(businessId, email, name);
      setEmail('');
      setName('');
    } catch (failure) {
      setError(isDuplicateKey(failure) ? t('settings.accountantAlreadyInvited') : humanizeDbError(failure));
    }
    // Reloads the list even after a failure, as the invitation may exist already.
    onTried();
  }

  return (
    <View style={styles.section}>
      <Text role="heading" style={texts.label}>
        {t(hasOthers ? 'settings.inviteAnotherLabel' : 'settings.inviteAccountantLabel')}
      </Text>
      <EmailField label={t('phase9.accountantEmailPlaceholder')} value={email} onChangeText={setEmail} />
      {suggestion ? <EmailSuggestion suggestion={suggestion} onAccept={() => setEmail(suggestion)} /> : null}
      <Field
        label={t('settings.accountantNamePlaceholder')}
        autoCapitalize="words"
        value={name}
        onChangeText={setName}
      />
      <InlineError message={error} />
      <Button
        icon="mail-outline"
        label={t('settings.sendInvite')}
        busy={isSending}
        disabled={!email.trim()}
        onPress={() => void whileSending(invite)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: Spacing.md },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  words: { flex: 1 },
});
