import type { PromptText, ShowAlert } from './types';

export const showAlert: ShowAlert = (title, message, buttons = [{ text: 'OK' }]) =>
  new Promise((resolve) => {
    const box = document.createElement('dialog');
    box.setAttribute('role', 'alertdialog');
    box.setAttribute('aria-label', title);
    box.style.cssText =
      'max-width: 320px; padding: 20px; border: 0; border-radius: 12px; font: 16px system-ui';
    box.append(paragraph(title, 'bold'), paragraph(message ?? '', 'normal'));
    for (const [place, { text }] of buttons.entries()) {
      const button = document.createElement('button');
      button.textContent = text;
      button.style.cssText = 'display: block; width: 100%; min-height: 44px; margin-top: 8px; font: inherit';
      button.onclick = () => box.close(String(place));
      box.append(button);
    }
    // `returnValue` is empty if the box was closed with the Escape key.
    box.onclose = () => {
      box.remove();
      resolve(box.returnValue ? Number(box.returnValue) : null);
    };
    document.body.append(box);
    box.showModal();
  });

/** The browser chooses the texts of the buttons. */
export const promptText: PromptText | null = async ({ title, message, defaultValue }) =>
  window.prompt([title, message].filter(Boolean).join('\n\n'), defaultValue);

function paragraph(text: string, weight: string) {
  const element = document.createElement('p');
  element.textContent = text;
  element.style.cssText = `margin: 0 0 8px; font-weight: ${weight}`;
  return element;
}
