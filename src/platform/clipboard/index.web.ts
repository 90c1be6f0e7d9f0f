import type { CopyText } from './types';

// Not expo-clipboard: in a browser it reports success when the text was refused.
export const copyText: CopyText = async (text) => {
  try {
    await navigator.clipboard.writeText(text);
  } catch (refusal) {
    if (!copyByCommand(text)) throw refusal;
  }
};

/** The older way to copy: it needs a recent tap, but no permission. Returns whether it worked. */
function copyByCommand(text: string): boolean {
  let isCopied = false;
  function put(event: ClipboardEvent): void {
    event.clipboardData?.setData('text/plain', text);
    event.preventDefault();
    isCopied = true;
  }
  document.addEventListener('copy', put);
  try {
    return document.execCommand('copy') && isCopied;
  } finally {
    document.removeEventListener('copy', put);
  }
}
