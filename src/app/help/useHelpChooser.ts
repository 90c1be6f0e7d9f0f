import { openScreen } from '../navigation/ref';
import { type ThemePalette, useTheme } from '@/app/ui/theme';
import { type Choice, chooseDialog } from '@/core/dialogs';
import { isOffice, isOperator } from '@/core/identity';
import { pause } from '@/core/net';
import { t } from '@/i18n/messages';
import { type AppUpdates, useAppUpdates } from './appUpdates';
import { type Help, useHelp } from './help';

/** The help chat and the notes on what is new open this long after the tap. */
const GONE_MS = 350;

interface Way extends Choice {
  follow: () => void;
}

/** Returns a function that lets the member choose between the ways to get help. */
export function useHelpChooser(): () => void {
  const colors = useTheme();
  const help = useHelp();
  const news = useAppUpdates();

  async function choose(): Promise<void> {
    const ways = waysToHelp(help, news, colors);
    const chosen = await chooseDialog({ title: t('menu.helpTitle'), items: ways });
    if (chosen !== null) ways[chosen]?.follow();
  }
  return () => void choose();
}

function waysToHelp(
  { supportUnread, openHelp, openFeedback }: Help,
  { unreadCount, open }: AppUpdates,
  { primary, warningText }: ThemePalette,
): Way[] {
  const later = (action: () => void) => () => void pause(GONE_MS).then(action);
  const features: Way = {
    label: t('menu.whatCanTavrelDo'),
    icon: 'sparkles-outline',
    follow: () => openScreen('WhatCanTavrelDo'),
  };
  const guide: Way = {
    label: t('firstRun.showMeAround'),
    icon: 'compass-outline',
    follow: () => openScreen('Home', { startFirstJobGuide: true }),
  };
  return [
    ...(isOperator() ? [] : [features]),
    ...(isOperator() || isOffice() ? [] : [guide]),
    {
      label: t('menu.helpTalkToAgent'),
      icon: 'chatbubbles-outline',
      color: primary,
      follow: later(() => openHelp('assistant')),
    },
    {
      label: unreadCount > 0 ? t('phaseB3.whatsNewCount', { count: unreadCount }) : t('menu.whatsNew'),
      icon: 'megaphone-outline',
      color: primary,
      follow: later(open),
    },
    {
      label: t('settings.reportBug'),
      icon: 'bug-outline',
      color: warningText,
      follow: () => openFeedback('bug'),
    },
    {
      label: t('settings.suggestFeature'),
      icon: 'bulb-outline',
      follow: () => openFeedback('feature'),
    },
    {
      label: t(supportUnread > 0 ? 'support.contactSupportNew' : 'settings.contactSupport'),
      icon: 'mail-outline',
      color: supportUnread > 0 ? primary : undefined,
      follow: later(() => openHelp('human')),
    },
  ];
}
