import { StyleSheet, Text } from 'react-native';
import { boldText, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { clientNameOf, type JobToEdit } from '../edit';

export const ClientName = ({ job }: { job: JobToEdit }) => (
  <Text role="heading" style={[styles.name, { color: useTheme().textPrimary }]}>
    {clientNameOf(job) ?? t('quotes.unknownClient')}
  </Text>
);

const styles = StyleSheet.create({ name: boldText(22) });
