import { element } from '../dom.ts';
import { createOverlay } from './overlay.ts';
import { loadSettings, readBetInterval, saveSettings } from './settings.ts';

/** Lets the player change the settings. An invalid pause is ignored, and the old one stays. */
export function createSettingsOverlay(storage: Storage) {
  const interval = element('input', {
    class: 'input number',
    id: 'settingsBetInterval',
    type: 'number',
    min: 0,
    step: 10,
    'aria-describedby': 'settingsHint',
  });
  const saveButton = element(
    'button',
    { class: 'button primary', id: 'settingsSave', type: 'submit' },
    'Save',
  );
  const cancelButton = element('button', { class: 'button', id: 'settingsCancel', type: 'button' }, 'Cancel');
  const card = element(
    'form',
    { class: 'settings-card' },
    element('h2', { id: 'settingsTitle' }, 'Settings'),
    element('label', { class: 'label', for: 'settingsBetInterval' }, 'Pause between bets (ms)'),
    interval,
    element(
      'p',
      { class: 'hint', id: 'settingsHint' },
      'Applies to game windows that you open from now on. 0 means no pause.',
    ),
    element('div', { class: 'settings-actions overlay-actions' }, cancelButton, saveButton),
  );
  const dialog = element(
    'dialog',
    { class: 'settings-overlay', 'aria-labelledby': 'settingsTitle', hidden: true },
    card,
  );
  const overlay = createOverlay(dialog);

  cancelButton.addEventListener('click', overlay.close);
  // With the browser's own check, a wrong number would keep the card open.
  card.noValidate = true;
  card.addEventListener('submit', (event) => {
    event.preventDefault();
    const betIntervalMs = readBetInterval(interval.value);
    if (betIntervalMs !== null) saveSettings(storage, { betIntervalMs });
    overlay.close();
  });
  return {
    element: dialog,
    open() {
      interval.value = String(loadSettings(storage).betIntervalMs);
      overlay.open();
      interval.select();
    },
  };
}
