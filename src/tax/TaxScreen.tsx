import { TitledScreen } from '@/app/ui/TitledScreen';

/** There is no tax report yet. */
export const TaxScreen = () => <TitledScreen titleKey="phase7.tax" />;
