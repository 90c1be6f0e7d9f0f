/*
 * Renders the form for a contract with the app's standard text and holds no state of its own.
 * Values come from the composer's form, and edits go back through change as partial forms. While
 * the contract is linked to a seasonal plan, the schedule and price controls give way to a
 * read-only card; otherwise the user sets them here. The end date and the price summary come from
 * the composer's terms and not from the fields, so what is shown is what the contract will say.
 * The last button hands over to the composer's review.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { Section } from '@/app/ui/Section';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/app/ui/panel';
import { frequencyLabel, t, tPlural } from '@/i18n/messages';
import { PRIMARY_FREQUENCIES } from '@/jobs/frequencies';
import {
  Choices,
  ContractLanguageChoice,
  formDate,
  SellerSignature,
  ServiceAddress,
  StartDate,
  WarningNote,
} from './fields';
import { planTermsOf, priceSummary, cleanPriceText } from './form';
import { StepBody } from './StepBody';
import type { Composer } from './useComposer';

/**
 * Daily isn't offered, but a draft that already has it still shows it, because Choices adds a
 * chosen value that its list lacks. The wide string type matches the form's frequency field.
 */
const FREQUENCIES: string[] = PRIMARY_FREQUENCIES.filter((name) => name !== 'Daily');
/**
 * Lengths on offer, in months. The form's default of 6 must stay among them, or a new contract
 * would show it as an extra chip after the 12.
 */
const MONTHS = [3, 4, 6, 8, 9, 12];
/**
 * A new form starts with 30 days.
 */
const NOTICE_DAYS = [7, 14, 30];
/**
 * The const assertion keeps the two literals, so that Choices hands onChoose a value of the union
 * that the form's priceBasis accepts; a plain string array wouldn't type-check.
 */
const PRICE_BASES = ['per_month', 'per_visit'] as const;

interface Props {
  composer: Composer;
}

/** The form for a contract with the app's standard text. */
export function TemplateStep({ composer }: Props) {
  // While linked, the service field is locked and shows the description from the terms.
  // form.service stays untouched underneath and is what the field shows again after unlinking. The
  // other fields, such as notice and extra terms, stay editable either way, since a plan sets only
  // service, schedule and price.
  const { form, change, plan, linked, terms } = composer;
  const { hint } = useTextStyles();
  return (
    <StepBody>
      <WarningNote text={t('contracts.notLegalAdvice')} />
      {plan ? <PlanLink composer={composer} /> : null}
      <Section title={t('contracts.service')}>
        <Field
          label={t('contracts.service')}
          placeholder={t('contracts.servicePlaceholder')}
          autoCapitalize="sentences"
          maxLength={120}
          editable={!linked}
          value={linked ? terms.serviceDescription : form.service}
          onChangeText={(service) => change({ service })}
        />
      </Section>
      {linked ? <FromPlan composer={composer} /> : <ScheduleAndPrice composer={composer} />}
      <Section title={t('contracts.included')}>
        <Field
          label={t('contracts.included')}
          placeholder={t('contracts.includedPlaceholder')}
          autoCapitalize="sentences"
          autoCorrect
          lines={3}
          maxLength={600}
          value={form.included}
          onChangeText={(included) => change({ included })}
        />
      </Section>
      <Section title={t('contracts.excluded')}>
        <Field
          label={t('contracts.excluded')}
          placeholder={t('contracts.excludedPlaceholder')}
          autoCapitalize="sentences"
          autoCorrect
          lines={3}
          maxLength={600}
          value={form.excluded}
          onChangeText={(excluded) => change({ excluded })}
        />
      </Section>
      <Section title={t('contracts.notice')}>
        <Choices
          title={t('contracts.notice')}
          values={NOTICE_DAYS}
          chosen={form.noticeDays}
          label={(n) => t('contracts.daysChip', { n })}
          onChoose={(noticeDays) => change({ noticeDays })}
        />
      </Section>
      <ServiceAddress composer={composer} />
      {composer.state === 'OH' ? <SellerSignature composer={composer} /> : null}
      <Section title={t('contracts.extraTerms')}>
        <Field
          label={t('contracts.extraTerms')}
          placeholder={t('contracts.extraTermsPlaceholder')}
          autoCapitalize="sentences"
          autoCorrect
          lines={4}
          maxLength={1500}
          value={form.extraTerms}
          onChangeText={(extraTerms) => change({ extraTerms })}
        />
        <Text style={hint}>{t('contracts.sameLanguageNotice')}</Text>
      </Section>
      <ContractLanguageChoice composer={composer} />
      <Text style={hint}>{t('contracts.cancelNoticeHint')}</Text>
      <Button label={t('contracts.reviewContract')} busy={composer.isReviewing} onPress={composer.review} />
    </StepBody>
  );
}

/** Offers to take schedule and price from the seasonal plan, so that they match what is billed. */
function PlanLink({ composer: { form, change, plan } }: Props) {
  // Rendered only when there is a plan, but having one isn't enough to link it: its terms must
  // also be readable.
  const styles = useThemedStyles(makeStyles);
  // Without readable terms there is nothing to take a schedule or price from, so an explanation
  // replaces the checkbox. A plan whose frequency is "Now and then" ends here.
  if (!planTermsOf(plan)) return <Text style={styles.hint}>{t('contracts.planUnreadable')}</Text>;
  // The || also catches an empty service type, which would leave a gap in the label.
  const service = plan?.service_type || t('client.seasonalPlan');
  const label = t('contracts.linkPlan', { service });
  // The role and aria-checked make the whole row one checkbox for screen readers. A press sends
  // only isLinked; the form's own price and dates are kept, so they are there again when the plan
  // is unlinked.
  return (
    <Pressable
      role="checkbox"
      aria-label={label}
      aria-checked={form.isLinked}
      onPress={() => change({ isLinked: !form.isLinked })}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name={form.isLinked ? 'checkbox' : 'square-outline'} size={26} color={styles.label.color} />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

/**
 * Read-only, because these values belong to the plan: to change them here the user has to unlink
 * it first, which brings up ScheduleAndPrice instead.
 */
function FromPlan({ composer: { terms } }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Dates and frequency are worded in the app's language for the user who is editing; the contract
  // itself may be in the other one.
  const schedule = {
    often: frequencyLabel(terms.frequency),
    start: formDate(terms.startDate),
    end: formDate(terms.endDate),
  };
  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.label}>
        {t('contracts.fromPlanTitle')}
      </Text>
      <Text style={styles.body}>{t('contracts.fromPlanSchedule', schedule)}</Text>
      <Text style={styles.body}>{priceSummary(terms)}</Text>
      <Text style={styles.hint}>{t('contracts.fromPlanHint')}</Text>
    </View>
  );
}

function ScheduleAndPrice({ composer }: Props) {
  // The fields show form, while end date, currency symbol and summary come from terms. For
  // example, a start on 2026-03-02 with 6 months gives terms.endDate 2026-09-01, the last day and
  // not the first day after.
  const { form, change, terms } = composer;
  const { hint } = useTextStyles();
  // Empty while the price is missing, zero or can't be read as a number; the line is then left out
  // instead of showing a total of nothing.
  const summary = priceSummary(terms);
  return (
    <>
      <Section title={t('contracts.howOften')}>
        <Choices
          title={t('contracts.howOften')}
          values={FREQUENCIES}
          chosen={form.frequency}
          label={frequencyLabel}
          onChoose={(frequency) => change({ frequency })}
        />
      </Section>
      <StartDate composer={composer} />
      <Section title={t('contracts.length')}>
        <Choices
          title={t('contracts.length')}
          values={MONTHS}
          chosen={form.months}
          label={(months) => tPlural('contracts.monthsChip', months)}
          onChoose={(months) => change({ months })}
        />
        <Text style={hint}>{t('contracts.endsOn', { date: formDate(terms.endDate) })}</Text>
      </Section>
      <Section title={t('contracts.price')}>
        <Choices
          title={t('contracts.price')}
          values={PRICE_BASES}
          chosen={form.priceBasis}
          label={(basis) => t(basis === 'per_month' ? 'contracts.perMonth' : 'contracts.perVisit')}
          onChoose={(priceBasis) => change({ priceBasis })}
        />
        <Field
          label={t('contracts.price')}
          placeholder="0.00"
          before={terms.currencySymbol}
          inputMode="decimal"
          maxLength={9}
          value={form.price}
          onChangeText={(text) => change({ price: cleanPriceText(text) })}
        />
        {summary ? <Text style={hint}>{summary}</Text> : null}
      </Section>
    </>
  );
}

/**
 * The colours come from the theme, so the styles are built by a function that useThemedStyles
 * calls, not once for the module.
 */
const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  // flexShrink lets a long plan name wrap beside the checkbox icon; without it the text would run
  // past the edge of the row. Both icon and text take their colour from label.
  return StyleSheet.create({
    row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    pressed: { opacity: 0.5 },
    card: { ...panel(colors), gap: Spacing.xs },
    label: { ...texts.label, flexShrink: 1 },
    body: texts.body,
    hint: texts.hint,
  });
};
