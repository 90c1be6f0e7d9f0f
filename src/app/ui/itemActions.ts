import { type AccessibilityActionEvent, Platform, type PressableProps } from 'react-native';
import { chooseDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';

export interface ItemAction {
  label: string;
  onPress: () => void;
}

/** Left out where there is nothing to do. */
export type ItemActions = readonly (ItemAction | false | null | undefined)[];

type Props = Pick<PressableProps, 'accessibilityActions' | 'onAccessibilityAction'>;

/**
 * For the button of an item that can also be swiped or dragged, or tapped in places of their own, as not everybody can
 * do that. Screen readers on phones offer these among the button's actions, and browsers as its context menu, which opens
 * by keys too.
 */
export function itemActions(all: ItemActions): Props {
  const actions = all.filter((action) => !!action);
  if (actions.length === 0) return {};
  if (Platform.OS === 'web') return { onContextMenu: (event: Menu) => void choose(event, actions) } as Props;
  return {
    accessibilityActions: actions.map(({ label }) => ({ name: label, label })),
    onAccessibilityAction: ({ nativeEvent }: AccessibilityActionEvent) =>
      actions.find(({ label }) => label === nativeEvent.actionName)?.onPress(),
  };
}

interface Menu {
  nativeEvent: PointerEvent;
  preventDefault: () => void;
}

async function choose(event: Menu, actions: readonly ItemAction[]): Promise<void> {
  if (event.nativeEvent.pointerType === 'touch') return; // a long press, which has its own use
  event.preventDefault();
  const items = actions.map(({ label }) => ({ label }));
  const chosen = await chooseDialog({ title: t('phase5.moreOptions'), items });
  if (chosen !== null) actions[chosen]!.onPress();
}
