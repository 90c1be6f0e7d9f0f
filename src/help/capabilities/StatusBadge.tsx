import { Badge } from '@/app/ui/Badge';
import type { IconName } from '@/app/ui/Icon';
import type { Tone } from '@/app/ui/tones';
import { t, type TextKey } from '@/i18n/messages';
import type { FeatureStatus } from './capabilities';

const LOOKS: Record<FeatureStatus, { label: TextKey; tone: Tone; icon?: IconName }> = {
  active: { label: 'whatCan.active', tone: 'success', icon: 'checkmark-circle' },
  setup: { label: 'whatCan.setUp', tone: 'warning' },
  coming_soon: { label: 'whatCan.comingSoon', tone: 'quiet', icon: 'lock-closed' },
};

export function StatusBadge({ status }: { status: FeatureStatus }) {
  const { label, ...look } = LOOKS[status];
  return <Badge label={t(label)} {...look} />;
}
