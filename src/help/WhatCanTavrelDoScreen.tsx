import { TitledScreen } from '@/app/ui/TitledScreen';

/** The app's features aren't listed yet. */
export const WhatCanTavrelDoScreen = () => <TitledScreen titleKey="whatCan.title" />;
