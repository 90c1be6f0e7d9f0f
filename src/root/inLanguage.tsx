import type { ComponentType } from 'react';
import { withLightTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';

/**
 * Renders the screen again when the language changes, as screens look up their texts while they render. Takes a
 * function, so that the screen's code runs only when it is opened.
 */
export function inLanguage<Props extends object>(screen: () => ComponentType<Props>) {
  return function ScreenInLanguage(props: Props) {
    useLanguage();
    const Screen = screen();
    return <Screen {...props} />;
  };
}

export const lightScreen = <Props extends object>(screen: () => ComponentType<Props>) =>
  withLightTheme(inLanguage(screen));
