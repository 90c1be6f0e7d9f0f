import type { CopyText } from './types';

// Not expo-clipboard: in a browser it reports success when the text was refused.
export const copyText: CopyText = async (text) => {
  try {
    await navigator.clipboard.writeText(text);
  } catch (refusal) {
    if (!copyByCommand(text)) throw refusal;
  }
};

/** The older way, which needs no permission but a recent tap. Returns whether it worked. */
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
