/*
 * Shows a one-line strip whose title depends on what is known so far, and opens the details in a
 * sheet. One `useTaxSetAside` call feeds both, so strip and sheet share the same state. A press
 * opens the sheet and reloads the settings; the load raises `version`, and that in turn starts the
 * slower loading of the profit figures.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { PageSheet } from '@/app/ui/PageSheet';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { rowStyles } from '@/app/ui/SettingRow';
import { shortDay, shownDay } from './dueDates';
import { SetAsideSheet } from './SetAsideSheet';
import { type TaxSetAsideState, useTaxSetAside } from './useTaxSetAside';

/** How much of the profit to put aside for income tax: a line that opens the whole sheet. */
export function TaxSetAsideCard({ visible }: { visible: boolean }) {
  useLanguage();
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const setAside = useTaxSetAside(visible);
  const { state, reload, loadFigures } = setAside;
  const { status, version } = state;
  const [isOpen, setIsOpen] = useState(false);
  // The first load finds the sheet closed, so it fetches no figures. A failed reload leaves
  // `version` as it was, so nothing starts here either.
  useEffect(() => {
    if (isOpen && status === 'ready') void loadFigures();
    // eslint-disable-next-line react/exhaustive-deps -- opening the sheet loads new settings, which change the version
  }, [version]);
  if (!visible || status === 'unsupported') return null;
  // With the sheet open, an error must not return early: that would unmount the sheet in front of
  // the user.
  if (status === 'error' && !isOpen) {
    return <RetryRow action="" message={t('setAside.loadFailed')} onRetry={() => void reload()} />;
  }

  function press(): void {
    setIsOpen(true);
    void reload();
  }
  return (
    <>
      <Pressable
        role="button"
        onPress={press}
        style={({ pressed }) => [styles.row, styles.strip, pressed && styles.pressed]}
      >
        <View style={styles.icon}>
          <Icon name="wallet-outline" size={20} color={styles.title.color} />
        </View>
        <View style={styles.words}>
          <Text style={styles.title}>{titleOf(state)}</Text>
          {status === 'ready' ? <Text style={texts.hint}>{t('setAside.stripDisclaimer')}</Text> : null}
        </View>
        {status === 'loading' ? (
          <ActivityIndicator color={styles.title.color} />
        ) : (
          <Icon name="chevron-forward" size={18} color={styles.strip.borderColor} />
        )}
      </Pressable>
      <PageSheet visible={isOpen} title={t('setAside.sheetTitle')} onClose={() => setIsOpen(false)}>
        <SetAsideSheet {...setAside} />
      </PageSheet>
    </>
  );
}

/**
 * A percentage needs loaded settings. Without one, the owner is invited to choose, while others
 * get the plain title. The date is added only if a payment is due.
 */
function titleOf({ status, pct, canEditPct, cfg, windows }: TaxSetAsideState): string {
  if (status !== 'ready' || !cfg) return t('setAside.stripTitle');
  if (pct === null) return t(canEditPct ? 'setAside.stripChoose' : 'setAside.stripTitle');
  return windows?.due
    ? t('setAside.stripPctDate', { pct, date: shortDay(shownDay(windows.due), cfg) })
    : t('setAside.stripPct', { pct });
}

/**
 * `strip` comes on top of the shared row styles. Its border colour also tints the chevron.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    ...rowStyles(colors),
    strip: { borderWidth: 1, borderColor: colors.borderStrong, borderRadius: Radius.md },
  });
