import { Button, View } from 'react-native';
import { vi } from 'vitest';
import { findCardKit } from '@/platform/cardKit';
import type { CardKit, EmbeddedViewProps } from '@/platform/cardKit/types';

/** A view of the processor whose buttons report "NAME loaded", "NAME failed" and "NAME left". */
const playedView =
  (name: string) =>
  ({ onPageDidLoad, onLoadError, onExit }: EmbeddedViewProps & { onExit?: () => void }) => (
    <View>
      <Button title={`${name} loaded`} onPress={onPageDidLoad} />
      <Button title={`${name} failed`} onPress={() => onLoadError({ error: { message: 'Broken' } })} />
      {onExit ? <Button title={`${name} left`} onPress={onExit} /> : null}
    </View>
  );

/**
 * Gives the app a card kit, as a phone has one. Its sheet pays, unless the test gives it another answer.
 * The test's file needs `vi.mock('@/platform/cardKit', { spy: true })`.
 */
export function playCardKit() {
  const kit = {
    configure: vi.fn<CardKit['configure']>(async () => {}),
    prepareSheet: vi.fn<CardKit['prepareSheet']>(async () => ({})),
    presentSheet: vi.fn<CardKit['presentSheet']>(async () => ({})),
    presentBankSheet: vi.fn<CardKit['presentBankSheet']>(async () => ({})),
    createInstance: vi.fn<CardKit['createInstance']>(() => ({})),
    Provider: ({ children }) => children,
    Onboarding: playedView('form'),
    Payouts: playedView('payouts'),
    Payments: playedView('payments'),
  } satisfies CardKit;
  vi.mocked(findCardKit).mockReturnValue(kit);
  return kit;
}
