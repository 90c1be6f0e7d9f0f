import { TitledScreen } from '@/app/ui/TitledScreen';

/** The expenses aren't listed yet. */
export const ExpensesScreen = () => <TitledScreen titleKey="expenses.title" />;
