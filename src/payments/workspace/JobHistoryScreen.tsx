import { TitledScreen } from '@/app/header/TitledScreen';

/** Invoices and payments aren't listed yet. */
export const JobHistoryScreen = () => <TitledScreen titleKey="invoices.title" />;
