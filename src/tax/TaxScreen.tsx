import { TitledScreen } from '@/app/header/TitledScreen';

/** There is no tax report yet. */
export const TaxScreen = () => <TitledScreen titleKey="phase7.tax" />;
