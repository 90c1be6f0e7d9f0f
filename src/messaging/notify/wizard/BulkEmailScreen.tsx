import { TitledScreen } from '@/app/header/TitledScreen';

/** No e-mail can be written here yet. */
export const BulkEmailScreen = () => <TitledScreen titleKey="bulkEmail.title" />;
