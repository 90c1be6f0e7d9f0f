import { type AccessibilityActionEvent, Platform, type PressableProps } from 'react-native';
import { chooseDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';

export interface ItemAction {
  label: string;
  onPress: () => void;
}

/** Falsy entries are left out. */
export type ItemActions = readonly (ItemAction | false | null | undefined)[];

type Props = Pick<PressableProps, 'accessibilityActions' | 'onAccessibilityAction'>;

/**
 * Offers an item's swipe, drag and tap actions to people who can't use these gestures. On phones, screen readers list
 * them; in browsers, the item gets a context menu, which opens by keys too.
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
