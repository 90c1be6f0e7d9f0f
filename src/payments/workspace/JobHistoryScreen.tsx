import { StyleSheet, View } from 'react-native';
import { TitledScreen } from '@/app/header/TitledScreen';
import type { ScreenProps } from '@/app/navigation/routes';
import { RetryRow } from '@/app/ui/RetryRow';
import { Spacing } from '@/app/ui/theme';
import { RowSheets } from './sheets/RowSheets';
import { Wizards } from './sheets/Wizards';
import { InvoicesTab } from './ui/InvoicesTab';
import { PaymentsTab } from './ui/PaymentsTab';
import { WorkspaceTabs } from './ui/WorkspaceTabs';
import { useWorkspace } from './useWorkspace';

/** The invoices screen: finished work and invoices. A second tab shows the payments received. */
export function JobHistoryScreen(props: ScreenProps<'JobHistory'>) {
  const workspace = useWorkspace(props);
  const { failure } = workspace.requests;
  return (
    <TitledScreen titleKey="phase7.invoices">
      <WorkspaceTabs
        selected={workspace.tab}
        hasPayments={workspace.seeFinances}
        hasBrokenBank={workspace.hasBrokenBank}
        onSelect={workspace.showTab}
      />
      {failure ? (
        <View role="alert" style={styles.failure}>
          <RetryRow message={failure.message} onRetry={failure.retry} />
        </View>
      ) : null}
      {workspace.tab === 'payments' ? (
        <PaymentsTab workspace={workspace} />
      ) : (
        <InvoicesTab workspace={workspace} />
      )}
      <RowSheets workspace={workspace} />
      <Wizards workspace={workspace} />
    </TitledScreen>
  );
}

const styles = StyleSheet.create({ failure: { marginHorizontal: Spacing.md, marginBottom: Spacing.sm } });
