import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { AddServiceSheet } from '../../fields/AddServiceSheet';
import { isOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { effQty, isQuantifiedLine, type LineItem, sumLines } from '@/invoicing/lines/lineItems';
import { LineItemsBuilder } from '@/invoicing/lines/LineItemsBuilder';
import { buildTemplateFromLines, linesDueAt } from '@/invoicing/lines/recurringTemplate';
import { cadenceFrequencyOf, isByQuantity, visitNumberOf } from '../edit';
import type { JobEditor } from '../useJobEditor';

export function PricingSection({ editor }: { editor: JobEditor }) {
  const { edit, isBusinessSide, isPricingLocked } = editor;
  const styles = useThemedStyles(makeStyles);
  const [isAdding, setAdding] = useState(false);
  const closeSheet = () => setAdding(false);
  return (
    <View style={styles.group}>
      <Section
        title={t('quickAdd.servicePricing')}
        aside={
          isOffice() ? null : (
            <LinkButton
              icon="add"
              label={t('onboarding.addService')}
              disabled={isPricingLocked}
              onPress={() => setAdding(true)}
            />
          )
        }
      >
        {isBusinessSide && !isPricingLocked ? (
          <>
            <LineItemsBuilder
              lines={edit.lines}
              onChange={editor.changeLines}
              presets={editor.presets}
              byQuantity={isByQuantity(editor.job)}
              cadenceFrequency={cadenceFrequencyOf(editor)}
              onPrimaryServicePicked={({ duration }) => editor.takeServiceLength(duration)}
            />
            <VisitPrice editor={editor} />
          </>
        ) : (
          edit.lines.map((line) => <Line key={line.id} line={line} isLocked={isPricingLocked} />)
        )}
      </Section>
      <AddServiceSheet
        visible={isAdding}
        title={t('onboarding.addService')}
        name={edit.serviceName}
        nameMissing={t('jobCard.serviceNameRequired')}
        onSave={async (service) => {
          if (await editor.addNewService(service)) closeSheet();
        }}
        onClose={closeSheet}
      />
    </View>
  );
}

function Line({ line, isLocked }: { line: LineItem; isLocked: boolean }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.line}>
      <Text style={[styles.work, isLocked && styles.locked]}>
        {line.description}
        {isQuantifiedLine(line) ? `  ×${effQty(line)}` : ''}
      </Text>
      <Text style={[styles.amount, isLocked && styles.locked]}>{amountWithCents(line.amount)}</Text>
    </View>
  );
}

/** The price of this visit, if some extras come only on every Nth visit. */
export function VisitPrice({ editor: { job, edit } }: { editor: JobEditor }) {
  const styles = useThemedStyles(makeStyles);
  const number = visitNumberOf(job);
  if (!buildTemplateFromLines(edit.lines, 0, number)) return null;
  const price = sumLines(linesDueAt(edit.lines, number));
  return (
    <View style={styles.line}>
      <Icon name="repeat" size={20} color={styles.hint.color} />
      <Text style={styles.hint}>{t('jobCard.cadenceVisitBills', { amount: amountWithCents(price) })}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // The open list of services has to cover the sections below.
    group: { zIndex: 1 },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingVertical: Spacing.xs },
    work: { flex: 1, fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    amount: { ...boldText(16), color: colors.textPrimary },
    locked: { color: colors.textSecondary },
    hint: { ...textStyles(colors).hint, flex: 1 },
  });
