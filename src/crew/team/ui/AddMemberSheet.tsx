import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { logger, VIEW } from '@/core/logging/logger';
import { currencySymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import { MIN_CREW_PASSWORD_LENGTH } from '../../../../supabase/functions/_shared/crew/accountRules';
import type { AddMember } from '../useAddMember';
import type { Sheets } from '../useSheets';

interface Props {
  sheets: Sheets;
  form: AddMember;
}

export function AddMemberSheet({ sheets, form }: Props) {
  const isOpen = sheets.sheet === 'add';
  useEffect(() => {
    if (!isOpen) return;
    logger.view(VIEW.teamAddOperator);
    return () => logger.viewEnd(VIEW.teamAddOperator);
  }, [isOpen]);
  return (
    <Sheet
      closeButton
      keyboardAware
      maxShare={0.95}
      visible={isOpen}
      title={t('team.addMember')}
      onClose={sheets.close}
    >
      <View style={styles.form}>
        <Role form={form} />
        <Login form={form} />
        <Section title={t('team.teamLabelOptional')}>
          <Field
            label={t('team.teamLabelOptional')}
            placeholder={t('team.teamLabelPlaceholder')}
            value={form.details.teamLabel}
            onChangeText={(text) => form.type('teamLabel', text)}
          />
          <InlineError message={form.issues.teamLabel} />
        </Section>
        <Section title={t('team.hourlyRateOptional')}>
          <Field
            label={t('team.hourlyRateOptional')}
            placeholder={t('team.ratePlaceholder')}
            before={currencySymbol()}
            inputMode="decimal"
            value={form.details.rate}
            onChangeText={(text) => form.type('rate', text)}
          />
        </Section>
        <InlineError variant="banner" message={form.issues.form} />
        <Button
          label={t(form.isBusy ? 'team.creatingAccount' : 'auth.createAccount')}
          disabled={form.isBusy}
          onPress={() => void form.add()}
        />
      </View>
    </Sheet>
  );
}

function Role({ form: { role, setRole } }: Pick<Props, 'form'>) {
  const texts = useTextStyles();
  return (
    <Section title={t('team.role')}>
      <ChipRow label={t('team.role')}>
        <Chip
          fills
          icon="person"
          label={t('term.crew')}
          selected={role === 'operator'}
          onPress={() => setRole('operator')}
        />
        <Chip
          fills
          icon="briefcase"
          label={t('team.roleAdmin')}
          selected={role === 'office'}
          onPress={() => setRole('office')}
        />
      </ChipRow>
      <Text style={texts.hint}>{t(role === 'office' ? 'team.roleDescAdmin' : 'team.roleDescCrew')}</Text>
    </Section>
  );
}

function Login({ form: { details, issues, type } }: Pick<Props, 'form'>) {
  const texts = useTextStyles();
  return (
    <>
      <Section title={t('team.theirName')}>
        <Field
          label={t('team.theirName')}
          placeholder={t('team.namePlaceholder')}
          autoCapitalize="words"
          autoComplete="off"
          isWrong={!!issues.name}
          value={details.name}
          onChangeText={(text) => type('name', text)}
        />
        <InlineError message={issues.name} />
        <Text style={texts.hint}>{t('team.usernameHint')}</Text>
      </Section>
      <Section title={t('auth.password')}>
        <Field
          label={t('auth.password')}
          placeholder={t('team.setPasswordPlaceholder')}
          autoCapitalize="none"
          autoComplete="new-password"
          secureTextEntry
          isWrong={!!issues.password}
          value={details.password}
          onChangeText={(text) => type('password', text)}
        />
        <InlineError message={issues.password} />
        <Text style={texts.hint}>{t('team.passwordLengthHint', { min: MIN_CREW_PASSWORD_LENGTH })}</Text>
      </Section>
    </>
  );
}

const styles = StyleSheet.create({ form: { gap: Spacing.md } });
