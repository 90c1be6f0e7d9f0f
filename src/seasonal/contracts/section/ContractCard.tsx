import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { WorkCardHeader, WorkCardStatusBadge, workCardStyles } from '@/run/cards/cardFrame';
import { contractDateLine } from '../contractLines';
import { type Contract, contractDisplayState } from '../contractRow';
import { CONTRACT_STATE_COLOR, CONTRACT_STATE_LABEL } from '../labels';

interface Props {
  contract: Contract;
  isBusy: boolean;
  onPress: () => void;
}

export function ContractCard({ contract, isBusy, onPress }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const state = contractDisplayState(contract);
  const color = colors[CONTRACT_STATE_COLOR[state]];
  const label = t(CONTRACT_STATE_LABEL[state]);
  const details = [
    contractDateLine(contract),
    ...(contract.source === 'upload' ? [t('contracts.ownPdf')] : []),
  ];
  return (
    <Pressable
      role="button"
      aria-label={[contract.title, label, ...details].join(', ')}
      aria-busy={isBusy}
      onPress={onPress}
      style={({ pressed }) => [
        workCardStyles.surface,
        styles.card,
        { borderLeftColor: color },
        pressed && styles.pressed,
      ]}
    >
      <WorkCardHeader>
        <View style={workCardStyles.identity}>
          <Text numberOfLines={2} style={styles.title}>
            {contract.title}
          </Text>
          {details.map((detail) => (
            <Text key={detail} style={styles.detail}>
              {detail}
            </Text>
          ))}
        </View>
        <View style={workCardStyles.trailing}>
          {isBusy ? (
            <ActivityIndicator color={colors.textSecondary} />
          ) : (
            <WorkCardStatusBadge label={label} color={color} />
          )}
        </View>
      </WorkCardHeader>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 12,
      borderColor: colors.border,
      borderLeftWidth: 4,
      backgroundColor: colors.bgCard,
    },
    pressed: { opacity: 0.7 },
    title: textStyles(colors).label,
    detail: { ...textStyles(colors).hint, marginTop: Spacing.xs },
  });
