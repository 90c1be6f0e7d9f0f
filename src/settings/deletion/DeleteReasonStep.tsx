import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';

/** In the order in which they are offered. */
const REASONS = {
  missing_feature: 'deleteReason.missingFeature',
  hard_to_use: 'deleteReason.hardToUse',
  not_working: 'deleteReason.notWorking',
  price: 'deleteReason.price',
  other_app: 'deleteReason.otherApp',
  trying: 'deleteReason.trying',
  closing: 'deleteReason.closing',
  other: 'deleteReason.other',
} as const satisfies Record<string, TextKey>;

type Reason = keyof typeof REASONS;

export interface DeletionAnswer {
  reason: Reason | null;
  details: string;
}

const DELETE_DETAILS_MIN = 10;
const DELETE_DETAILS_MAX = 2000;

const deleteAnswerComplete = ({ reason, details }: DeletionAnswer): boolean =>
  reason !== null && details.trim().length >= DELETE_DETAILS_MIN;

interface Props {
  answer: DeletionAnswer;
  onChange: (answer: DeletionAnswer) => void;
  onContinue: () => void;
  onCancel: () => void;
}

/** The first step of deleting an account. Its host scrolls it above the keyboard. */
export function DeleteReasonStep({ answer, onChange, onContinue, onCancel }: Props) {
  useLanguage();
  const texts = useTextStyles();
  const { primary, textSecondary } = useTheme();
  return (
    <View style={styles.step}>
      <Text role="heading" style={texts.heading}>
        {t('deleteReason.title')}
      </Text>
      <Section title={t('deleteReason.question')}>
        <View role="radiogroup" aria-label={t('deleteReason.question')}>
          {(Object.keys(REASONS) as Reason[]).map((reason) => {
            const isChosen = reason === answer.reason;
            return (
              <Pressable
                key={reason}
                role="radio"
                aria-checked={isChosen}
                onPress={() => onChange({ ...answer, reason })}
                style={styles.reason}
              >
                <Icon
                  name={isChosen ? 'radio-button-on' : 'radio-button-off'}
                  size={22}
                  color={isChosen ? primary : textSecondary}
                />
                <Text style={[texts.body, styles.fill]}>{t(REASONS[reason])}</Text>
              </Pressable>
            );
          })}
        </View>
      </Section>
      <Section title={t('deleteReason.detailsLabel')}>
        <Field
          label={t('deleteReason.detailsLabel')}
          placeholder={t('deleteReason.detailsPlaceholder')}
          lines={3}
          maxLength={DELETE_DETAILS_MAX}
          returnKeyType="done"
          submitBehavior="blurAndSubmit"
          value={answer.details}
          onChangeText={(details) => onChange({ ...answer, details })}
        />
        <Text style={texts.hint}>{t('deleteReason.hint')}</Text>
      </Section>
      <Button
        variant="danger"
        label={t('common.continue')}
        disabled={!deleteAnswerComplete(answer)}
        onPress={onContinue}
      />
      <Button variant="quiet" label={t('common.cancel')} onPress={onCancel} />
    </View>
  );
}

const styles = StyleSheet.create({
  step: { gap: Spacing.md },
  reason: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  fill: { flex: 1 },
});
