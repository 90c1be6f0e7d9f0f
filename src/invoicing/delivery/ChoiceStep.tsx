import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { OpeningGuard } from '@/app/ui/TapGuard';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';
import { StepTitle } from '@/app/ui/StepTitle';

interface Props {
  title?: string;
  subtitle?: string;
  onBack?: () => void;
  isBusy?: boolean;
  children: ReactNode;
}

/** A step without a "Next" button, as each choice opens the next step. The second tap of a double tap chooses nothing. */
export function ChoiceStep({ title, subtitle, onBack, isBusy, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        {title ? <StepTitle title={title} hint={subtitle} /> : null}
        {children}
        <OpeningGuard />
      </ScrollView>
      {onBack ? (
        <FooterBar>
          <Button
            variant="quiet"
            label={t('invoiceWizard.deliveryBack')}
            disabled={isBusy}
            onPress={onBack}
          />
        </FooterBar>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.lg, padding: Spacing.md },
  });
