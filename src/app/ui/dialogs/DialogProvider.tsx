import {
  createContext,
  useCallback,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
} from 'react';
import { useLanguage } from '@/i18n/language';
import { OverOtherModals } from '@/platform/layers';
import { ActionSheet } from '@/app/ui/ActionSheet';
import { useTheme } from '@/app/ui/theme';
import { DialogCard } from './DialogCard';
import { __registerDialogHost, type ChooseRequest, type DialogRequest } from '@/core/dialogs';
import { ToastLayer } from './Toast';

const MountedContext = createContext(false);

export const useDialogHostMounted = (): boolean => useContext(MountedContext);

/** Shows what the dialog and toast services ask for. */
export function DialogProvider({ children }: { children: ReactNode }) {
  useLanguage();
  const [request, answer] = useDialogQueue();
  return (
    <MountedContext value>
      {children}
      <OverOtherModals value>
        {request?.kind === 'choose' ? (
          <Chooser request={request} onAnswer={answer} />
        ) : (
          <DialogCard request={request} onAnswer={answer} />
        )}
      </OverOtherModals>
      <ToastLayer />
    </MountedContext>
  );
}

interface Entry {
  request: DialogRequest;
  complete: (answer?: unknown) => void;
}

/** The dialog to show now, and how to answer it. Dialogs come one after another, in the order of the requests. */
function useDialogQueue() {
  const waiting = useRef<Entry[]>([]);
  const current = useRef<Entry>(undefined);
  const [request, setRequest] = useState<DialogRequest>();

  const showNext = useCallback(() => {
    if (current.current) return;
    current.current = waiting.current.shift();
    setRequest(current.current?.request);
  }, []);

  const answer = useCallback(
    (value: unknown) => {
      const answered = current.current;
      current.current = undefined;
      setRequest(undefined);
      answered?.complete(value);
      setTimeout(showNext, 0);
    },
    [showNext],
  );

  // A layout effect, as screens may open a dialog in their first effect.
  useLayoutEffect(() => {
    const leave = __registerDialogHost(
      (next) =>
        new Promise((complete) => {
          waiting.current.push({ request: next, complete });
          showNext();
        }),
    );
    return () => {
      leave();
      const left = [current.current, ...waiting.current];
      current.current = undefined;
      waiting.current = [];
      for (const entry of left) entry?.complete();
    };
  }, [showNext]);

  return [request, answer] as const;
}

function Chooser({ request, onAnswer }: { request: ChooseRequest; onAnswer: (value: unknown) => void }) {
  const colors = useTheme();
  return (
    <ActionSheet
      visible
      title={request.title || request.message}
      message={request.title && request.message}
      items={request.items.map(({ destructive, color, ...item }, place) => ({
        ...item,
        color: destructive ? colors.dangerText : color,
        onPress: () => onAnswer(place),
      }))}
      onClose={() => onAnswer(null)}
    />
  );
}
