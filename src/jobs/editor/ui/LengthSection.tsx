import { Pressable, StyleSheet, Text } from 'react-native';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { requiredJobLength } from '../../fields/lengths';
import { t, tPlural } from '@/i18n/messages';
import { getClientAverageOnSiteMinutes } from '@/timer/onSiteAverage';
import type { JobEditor } from '../useJobEditor';

export function LengthSection({ editor }: { editor: JobEditor }) {
  const { edit, change, isLocked } = editor;
  const isWrong = !isLocked && requiredJobLength(edit.length) === null;
  return (
    <Section title={t('jobCard.durationMinsLabel')}>
      <Field
        label={t('jobCard.durationMinsLabel')}
        inputMode="numeric"
        editable={!isLocked}
        isWrong={isWrong}
        value={edit.length}
        onChangeText={(length) => change({ length })}
      />
      {isWrong ? <InlineError message={t('phase4.lengthRequired')} /> : null}
      <UsualTime editor={editor} />
    </Section>
  );
}

/** The usual length of the client's visits with this service. A tap fills it in. */
function UsualTime({ editor }: { editor: JobEditor }) {
  const { clientId, edit, change, isLocked } = editor;
  const { propertyId, serviceName: serviceType, lines } = edit;
  const { textSecondary } = useTheme();
  const hasHelper = !!edit.helperId;
  const isOneService = lines.length <= 1;
  const { data: usual } = useLoad(
    async () =>
      clientId && isOneService
        ? getClientAverageOnSiteMinutes(clientId, { propertyId, serviceType, hasHelper })
        : null,
    [clientId, propertyId, serviceType, hasHelper, isOneService],
  );
  if (!usual) return null;
  const { avgMinutes, samples } = usual;
  return (
    <Pressable
      role="button"
      disabled={isLocked}
      onPress={() => change({ length: String(avgMinutes) })}
      style={styles.usual}
    >
      <Icon name="stopwatch-outline" size={20} color={textSecondary} />
      <Text style={[styles.usualText, { color: textSecondary }]}>
        {t('jobCard.avgOnSite', { mins: avgMinutes })} ({tPlural('jobCard.avgVisitsCount', samples)})
        {isLocked ? '' : t('jobCard.tapToUseSuffix')}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  usual: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  usualText: { flex: 1, fontSize: 15, lineHeight: 20 },
});
