import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { Button } from '@/app/ui/Button';
import { Loading } from '@/app/ui/Loading';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { StripeEmbeddedOnboarding } from '@/invoicing/cardSetup/StripeEmbeddedOnboarding';
import { useStripeOnboarding } from '@/invoicing/cardSetup/useStripeOnboarding';
import { useHelp } from '@/app/help/help';
import { CAPABILITIES, type Capability } from './capabilities';
import { CapabilityCard } from './CapabilityCard';
import { useFeatureStatus } from './useFeatureStatus';

/** Lists the app's features, and shows which ones the business uses already. */
export function WhatCanTavrelDoScreen() {
  const styles = useThemedStyles(makeStyles);
  const { statuses, loading, refetch } = useFeatureStatus();
  const { openHelp } = useHelp();
  const stripe = useStripeOnboarding(() => void refetch());

  function wayTo({ key, opens }: Capability): (() => void) | undefined {
    if (statuses[key] === 'coming_soon') return undefined;
    if (opens === 'assistant') return () => openHelp('assistant');
    return opens === 'cardAccount' ? stripe.startEmbeddedFlow : opens;
  }

  if (loading) {
    return (
      <View style={styles.screen}>
        <Loading />
      </View>
    );
  }
  return (
    <View style={styles.screen}>
      <AppHeader showBack title={t('whatCan.title')} />
      <ScrollView contentContainerStyle={styles.page}>
        <Text style={styles.lead}>{t('phase9.whatCanHero')}</Text>
        {CAPABILITIES.map(({ title, cards }) => (
          <View key={title} style={styles.section}>
            <Text role="heading" style={styles.title}>
              {t(title)}
            </Text>
            {cards
              .filter(({ isHidden }) => !isHidden?.())
              .map((capability) => (
                <CapabilityCard
                  key={capability.key}
                  capability={capability}
                  status={statuses[capability.key]!}
                  onPress={wayTo(capability)}
                />
              ))}
          </View>
        ))}
        <View style={styles.question}>
          <Text role="heading" style={styles.title}>
            {t('whatCan.gotQuestion')}
          </Text>
          <Text style={styles.lead}>{t('phase9.whatCanHelp')}</Text>
          <Button
            icon="arrow-forward"
            label={t('whatCan.openHelpAssistant')}
            onPress={() => openHelp('assistant')}
          />
        </View>
      </ScrollView>
      <StripeEmbeddedOnboarding
        visible={stripe.embeddedVisible}
        onClose={stripe.closeEmbedded}
        onUnavailable={stripe.embeddedUnavailable}
        onLinkExisting={stripe.linkExistingFromEmbedded}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    page: { gap: Spacing.lg, padding: Spacing.md, paddingBottom: Spacing.xl },
    lead: textStyles(colors).body,
    section: { gap: Spacing.sm },
    title: textStyles(colors).heading,
    question: cardStyle(colors),
  });
