import { useEffect, useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getCachedUserId } from '@/core/identity';

interface MemberSwitch {
  read: (userId: string | null) => Promise<boolean>;
  write: (userId: string, isOn: boolean) => Promise<void>;
  onFailure?: () => void;
}

/** A switch that the phone keeps for each member. It shows as on until it has been read. */
export function useMemberSwitch({ read, write, onFailure }: MemberSwitch) {
  const userId = getCachedUserId();
  const [isOn, setIsOn] = useState(true);
  const [isSaving, whileSaving] = useBusy();

  useEffect(() => {
    let isGone = false;
    void read(userId).then((stored) => isGone || setIsOn(stored));
    return () => void (isGone = true);
  }, [read, userId]);

  const turn = (next: boolean) =>
    whileSaving(async () => {
      if (!userId) return;
      setIsOn(next);
      try {
        await write(userId, next);
      } catch {
        setIsOn(!next);
        onFailure?.();
      }
    });
  return { value: isOn, disabled: isSaving || !userId, onChange: (next: boolean) => void turn(next) };
}
