import { useLoad } from '@/app/ui/useLoad';
import { fetchFeatureStatuses, STARTING_STATUSES } from './featureStatusData';

export function useFeatureStatus() {
  const { data, reload } = useLoad(fetchFeatureStatuses, []);
  return { statuses: data ?? STARTING_STATUSES, loading: !data, refetch: reload };
}
