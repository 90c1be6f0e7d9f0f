import { useHelp } from '@/app/help/help';
import { FeedbackModal } from './FeedbackModal';

/** The form that the help chooser opens, over any screen. */
export function GlobalFeedbackModal() {
  const { feedbackType, closeFeedback } = useHelp();
  return (
    <FeedbackModal visible={feedbackType !== null} type={feedbackType ?? 'support'} onClose={closeFeedback} />
  );
}
