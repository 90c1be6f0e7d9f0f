import { ActivityIndicator } from 'react-native';
import { t } from '@/i18n/messages';
import { Spacing, useTheme } from './theme';

/** Fills the place of what is on its way. */
export const Loading = () => (
  <ActivityIndicator
    aria-label={t('common.loading')}
    size="large"
    color={useTheme().textSecondary}
    style={{ flexGrow: 1, padding: Spacing.xl }}
  />
);
