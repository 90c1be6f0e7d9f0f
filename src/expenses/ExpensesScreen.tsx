import { TitledScreen } from '@/app/header/TitledScreen';

/** The expenses aren't listed yet. */
export const ExpensesScreen = () => <TitledScreen titleKey="expenses.title" />;
