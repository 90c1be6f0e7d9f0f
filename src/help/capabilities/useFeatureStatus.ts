import { useLoad } from '@/app/ui/useLoad';
import { fetchFeatureStatuses, STARTING_STATUSES } from './featureStatusData';

/** Of each feature, whether the business uses it already. */
export function useFeatureStatus() {
  const { data, reload } = useLoad(fetchFeatureStatuses, []);
  return { statuses: data ?? STARTING_STATUSES, loading: !data, refetch: reload };
}
