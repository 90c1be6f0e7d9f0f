import { TitledScreen } from '@/app/header/TitledScreen';

/** The app's features aren't listed yet. */
export const WhatCanTavrelDoScreen = () => <TitledScreen titleKey="whatCan.title" />;
