import { useState } from 'react';
import { FeedbackModal } from '@/help/feedback/FeedbackModal';
import type { FeedbackType } from '@/help/feedback/sendFeedback';
import { SupportSection } from '@/settings/sections/SupportSection';

/** Ways to write to us, each with its form. */
export function SupportRows() {
  const [form, setForm] = useState<{ type: FeedbackType; isOpen: boolean }>({ type: 'bug', isOpen: false });
  return (
    <>
      <SupportSection onFeedback={(type) => setForm({ type, isOpen: true })} />
      <FeedbackModal
        visible={form.isOpen}
        type={form.type}
        onClose={() => setForm({ ...form, isOpen: false })}
      />
    </>
  );
}
