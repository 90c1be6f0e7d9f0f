/*
 * Draws the popup for adding or changing a property. The values and actions come from `editor`,
 * while searching for an address and closing are left to the parent. Billing decides part of the
 * layout: a failed load shows a retry row, a loaded form shows its fields, and without a form they
 * are left out. Save stays disabled while the billing is unknown.
 */
import { useContext } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { RetryRow } from '@/app/ui/RetryRow';
import { popupStyles } from '@/app/ui/popupStyles';
import { boldText, Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { FieldButton } from '../../form/ui/FieldButton';
import type { PropertyEditor } from '../usePropertyEditor';
import { BillingFields } from './BillingFields';

interface Props {
  title: string;
  editor: PropertyEditor;
  /**
   * The address can't be typed on the card. Pressing its button calls this instead.
   */
  onSearch: () => void;
  onClose: () => void;
}

/**
 * The full-size close button is drawn before the card and so lies beneath it: a press beside the
 * card closes the popup. `keyboardShouldPersistTaps` lets the first tap on a button work while the
 * keyboard is open, instead of only hiding it. A new property has no remove button, as there is
 * nothing to archive yet.
 */
export function PropertyCard({ title, editor, onSearch, onClose }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Read from the context because `useSafeAreaInsets` throws without a provider. Here the insets
  // are then null and the margins are left unset.
  const insets = useContext(SafeAreaInsetsContext);
  // While `isWriting`, Save shows as busy and removing is disabled and dimmed, but the popup can
  // still be closed.
  const { address, billing, isWriting } = editor;
  return (
    <KeyboardSafeView style={styles.backdrop}>
      <Pressable
        role="button"
        aria-label={t('common.close')}
        onPress={onClose}
        style={StyleSheet.absoluteFill}
      />
      <View style={[styles.card, { marginTop: insets?.top, marginBottom: insets?.bottom }]}>
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        <InlineError variant="banner" message={editor.banner} />
        <ScrollView bounces={false} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
          {billing.hasFailed ? (
            <RetryRow message={t('phase5b.loadUnavailable')} onRetry={billing.retry} />
          ) : null}
          <Field
            keepsLabel
            label={t('clientForm.propertyLabel')}
            placeholder={t('clientForm.propertyLabelPlaceholder')}
            value={editor.label}
            onChangeText={editor.setLabel}
          />
          <View>
            <FieldButton
              icon="location-outline"
              text={address.address_text || t('clientForm.searchAddressEllipsis')}
              isEmpty={!address.address_text}
              isWrong={editor.isAddressMissing}
              onPress={onSearch}
            />
            <InlineError message={editor.isAddressMissing ? t('clientForm.missingAddressBody') : null} />
          </View>
          {billing.form ? (
            <BillingFields form={billing.form} mayPassFees={editor.mayPassFees} onChange={billing.change} />
          ) : null}
          <View style={styles.buttons}>
            <Button variant="quiet" label={t('common.cancel')} onPress={onClose} style={styles.button} />
            <Button
              label={t('common.save')}
              busy={isWriting}
              disabled={billing.isUnknown}
              onPress={editor.handleSave}
              style={styles.button}
            />
          </View>
          {editor.isNew ? null : (
            <Pressable
              role="button"
              disabled={isWriting}
              onPress={editor.handleArchive}
              style={({ pressed }) => [styles.remove, (pressed || isWriting) && styles.dimmed]}
            >
              <Text style={styles.removeLabel}>{t('clientForm.removeThisProperty')}</Text>
            </Pressable>
          )}
        </ScrollView>
      </View>
    </KeyboardSafeView>
  );
}

/**
 * Shared by the title and the body, so that their edges line up.
 */
const INSET = 20;

/**
 * `flexShrink` lets a card with many fields shrink to the room there is, so that its body scrolls
 * instead of running off the screen. The negative margin of `remove` gives back part of the space
 * that its 48 high touch area takes.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: popupStyles(colors).backdrop,
    card: { ...popupStyles(colors).card, flexShrink: 1 },
    title: { padding: INSET, paddingBottom: Spacing.sm, ...boldText(20), color: colors.textPrimary },
    body: { gap: 12, padding: INSET, paddingTop: 12 },
    buttons: { flexDirection: 'row', gap: Spacing.sm, marginTop: Spacing.sm },
    button: { flex: 1 },
    remove: { minHeight: 48, marginBottom: -Spacing.sm, justifyContent: 'center' },
    removeLabel: { ...boldText(16), textAlign: 'center', color: colors.danger },
    dimmed: { opacity: 0.5 },
  });
