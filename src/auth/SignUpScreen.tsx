import { TitledScreen } from '@/app/ui/TitledScreen';

/** No account can be made here yet. */
export const SignUpScreen = () => <TitledScreen titleKey="auth.createAccount" />;
