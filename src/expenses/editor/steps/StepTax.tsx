import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { Field } from '@/app/ui/Field';
import { Icon, type IconName } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { amountWithCents, round2Money, twoDecimals } from '@/core/money';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';
import { StepFooter } from '@/app/ui/StepFooter';
import { lodgesBas, type GstCode, gstCodeTexts, gstShare } from '@/tax/expenseCategories';
import { typedAmount } from '../form';
import { StepPage } from './StepPage';

export interface TaxChoice {
  code: GstCode;
  /** If null, any tax is calculated from the total at the usual rate. */
  gstAmount: number | null;
  isCapital: boolean;
}

interface Props {
  taxLabel: string;
  /** The business's tax settings aren't known. */
  profileUnknown?: boolean;
  /** Asks for the purchase's code on the tax return, instead of yes or no. */
  basCodes?: boolean;
  /** In Australia, the step may also ask whether this is a capital purchase. */
  country: string | null;
  /** The whole price. */
  amount?: number;
  /** A fraction. */
  rate: number;
  currencySymbol?: string;
  initial: Partial<TaxChoice>;
  onSelect: (choice: TaxChoice) => void;
  onBack: () => void;
}

export const StepTax = (props: Props) => (props.basCodes ? <CodeForm {...props} /> : <YesOrNo {...props} />);

/** "Input taxed" isn't offered. It can still be a category's default, and then no code is marked. */
const OFFERED: { code: GstCode; icon: IconName }[] = [
  { code: 'gst', icon: 'receipt-outline' },
  { code: 'gst_free', icon: 'remove-circle-outline' },
  { code: 'excluded', icon: 'close-circle-outline' },
];

function CodeForm({ taxLabel: tax, country, amount = 0, rate, initial, ...props }: Props) {
  const { currencySymbol = '$', onSelect, onBack } = props;
  const texts = useTextStyles();
  const isBas = lodgesBas(country);
  const { code: firstCode = 'gst', isCapital: firstIsCapital = false, gstAmount } = initial;
  const first = { firstCode, firstIsCapital, code: firstCode, isCapital: firstIsCapital };
  const [chosen, setChosen] = useState(first);
  if (chosen.firstCode !== firstCode || chosen.firstIsCapital !== firstIsCapital) setChosen(first);
  const { code, isCapital } = chosen;
  /** Null while the tax is calculated from the amount. */
  const [typedTax, setTypedTax] = useState(gstAmount == null ? null : twoDecimals(gstAmount));
  const share = gstShare(amount, rate);
  const taxAmount = typedTax === null ? null : typedAmount(typedTax);
  const isValid = code !== 'gst' || taxAmount === null || (taxAmount >= 0 && taxAmount <= amount);
  const error = isValid ? '' : t('tax.gstAmountInvalid', { tax });

  function choose(): void {
    onSelect({
      code,
      gstAmount: code === 'gst' && taxAmount !== null ? round2Money(taxAmount) : null,
      isCapital: isBas && isCapital,
    });
  }

  return (
    <StepPage
      title={t('tax.basTreatmentQuestion', { tax })}
      hint={t(isBas ? 'tax.basTreatmentHelper' : 'tax.returnTreatmentHelper', { tax })}
      footer={<StepFooter error={error} isDisabled={!isValid} onBack={onBack} onNext={choose} />}
    >
      <View role="radiogroup" aria-label={t('tax.basTreatmentQuestion', { tax })} style={styles.group}>
        {OFFERED.map(({ code: offered, icon }) => (
          <ChoiceCard
            key={offered}
            variant={offered === code ? 'main' : 'plain'}
            icon={icon}
            title={t(gstCodeTexts(offered, country).labelKey, { tax })}
            detail={t(gstCodeTexts(offered, country).hintKey, { tax })}
            checked={offered === code}
            onPress={() => setChosen({ ...chosen, code: offered })}
          />
        ))}
      </View>
      {code === 'gst' && amount > 0 ? (
        <View style={styles.share}>
          <Text style={[texts.label, styles.shareLabel]}>{t('tax.gstOnThisReceipt', { tax })}</Text>
          {typedTax === null ? (
            <>
              <Text style={texts.label}>{amountWithCents(share, currencySymbol)}</Text>
              <LinkButton label={t('common.edit')} onPress={() => setTypedTax(twoDecimals(share))} />
            </>
          ) : (
            <View style={styles.shareField}>
              <Field
                label={t('tax.gstOnThisReceipt', { tax })}
                before={currencySymbol}
                placeholder={twoDecimals(share)}
                autoFocus={gstAmount == null}
                inputMode="decimal"
                isWrong={!isValid}
                value={typedTax}
                onChangeText={setTypedTax}
              />
            </View>
          )}
        </View>
      ) : null}
      {isBas && code !== 'excluded' ? (
        <SwitchRow
          title={t('tax.capitalPurchase')}
          hint={t('tax.capitalPurchaseHint')}
          value={isCapital}
          onChange={(next) => setChosen({ ...chosen, isCapital: next })}
        />
      ) : null}
    </StepPage>
  );
}

function YesOrNo({ taxLabel: tax, profileUnknown = false, initial, onSelect, onBack }: Props) {
  const answer = (code: GstCode) => () =>
    onSelect({ code, gstAmount: (code === 'gst' && initial.gstAmount) || null, isCapital: false });
  return (
    <StepPage
      title={t('tax.includedQuestion', { tax })}
      hint={profileUnknown ? t('tax.businessSettingsUnavailable') : t('tax.checkReceiptHelper', { tax })}
      footer={
        <FooterBar>
          <Button variant="quiet" label={t('common.back')} onPress={onBack} />
        </FooterBar>
      }
    >
      <AnswerCard
        isYes
        title={t(profileUnknown ? 'tax.includeTax' : 'common.yes')}
        detail={profileUnknown ? t('tax.onlyIfRegistered') : t('tax.includedInPrice', { tax })}
        onPress={answer('gst')}
      />
      <AnswerCard
        title={t(profileUnknown ? 'tax.noTax' : 'common.no')}
        detail={profileUnknown ? t('tax.noTaxOnExpense') : t('tax.notOnPurchase', { tax })}
        onPress={answer('gst_free')}
      />
    </StepPage>
  );
}

interface AnswerProps {
  isYes?: boolean;
  title: string;
  detail: string;
  onPress: () => void;
}

function AnswerCard({ isYes, title, detail, onPress }: AnswerProps) {
  const colors = useTheme();
  const themed = useThemedStyles(makeStyles);
  const { color: ink, backgroundColor } = toneColors(colors, isYes ? 'success' : 'danger');
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [
        themed.answer,
        { borderColor: ink, backgroundColor },
        pressed && styles.pressed,
      ]}
    >
      <Icon name={isYes ? 'checkmark-circle' : 'close-circle'} size={28} color={ink} />
      <View style={styles.answerTexts}>
        <Text style={[themed.answerTitle, { color: ink }]}>{title}</Text>
        <Text style={themed.answerDetail}>{detail}</Text>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  group: { gap: Spacing.sm },
  share: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  shareLabel: { flex: 1 },
  shareField: { width: 140 },
  answerTexts: { flex: 1 },
  pressed: { opacity: 0.5 },
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    answer: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      padding: Spacing.md,
      borderWidth: 1,
      borderRadius: Radius.md,
    },
    answerTitle: textStyles(colors).title,
    answerDetail: { ...textStyles(colors).hint, color: colors.textPrimary },
  });
