/*
 * Shows the building blocks of a settings page with fixed sample content: a card with rows, the
 * save bar in its states, notices with pieces to copy, and tiles with figures. The display mode is
 * the only value held here; it goes into the segmented tabs and comes back through their change
 * handler. Saving does nothing, since each save bar gets an empty handler, and the button in the
 * passkey row has none.
 */
import { Bell, KeyRound, Link } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/button'
import { CopyButton, CopyIconButton, CopySnippet } from '@/ui/copy-snippet'
import {
  SettingsCard,
  SettingsChip,
  SettingsNotice,
  SettingsRow,
  SettingsRowIcon,
  SettingsSaveBar,
  SettingsSection,
  SettingsSegmentedTabs,
  SettingsStatGrid,
  SettingsStatTile,
  SettingsValueText,
} from '@/ui/settings-rows'
import { Chapter, Specimen } from './specimen'

/**
 * The four save bars stand side by side because one bar shows one combination at a time: idle with
 * a hint, saving, saved with canSave off, and idle with an error. Their props are constants, so
 * pressing one does not move it on to the next state. A new state of the bar needs a further
 * sample here.
 */
export function Settings() {
  // Must match the value of one of the options, 'light' or 'dark', for a tab to be shown as
  // chosen. It stays inside this sample: choosing 'dark' does not change the theme of the page.
  const [mode, setMode] = useState('light')
  return (
    <Chapter title="Settings">
      <Specimen name="SettingsSection, SettingsCard, SettingsRow">
        <div className="w-150">
          <SettingsSection heading="h3" title="Profile" description="What others see of you.">
            <SettingsCard>
              <SettingsRow
                label="Passkey"
                description="Made on this computer"
                lead={
                  <SettingsRowIcon>
                    <KeyRound />
                  </SettingsRowIcon>
                }
              >
                <Button>Remove</Button>
              </SettingsRow>
              <SettingsRow wide label="Language">
                <SettingsValueText>English (US)</SettingsValueText>
              </SettingsRow>
              <SettingsRow label="Display mode">
                <SettingsSegmentedTabs
                  label="Display mode"
                  value={mode}
                  onChange={setMode}
                  options={[
                    { value: 'light', label: 'Light' },
                    { value: 'dark', label: 'Dark', count: 3 },
                  ]}
                />
              </SettingsRow>
            </SettingsCard>
          </SettingsSection>
        </div>
      </Specimen>
      <Specimen name="SettingsSaveBar">
        <SettingsSaveBar status="idle" canSave hint="Everyone sees it." onSave={() => {}} />
        <SettingsSaveBar status="saving" canSave onSave={() => {}} />
        <SettingsSaveBar status="saved" canSave={false} onSave={() => {}} />
        <SettingsSaveBar status="idle" canSave error="The name is taken." onSave={() => {}} />
      </Specimen>
      <Specimen name="SettingsNotice, SettingsChip, CopySnippet, CopyButton, CopyIconButton">
        <div className="w-88">
          <SettingsNotice icon={<Link />} title="Invite with a link" text="Share it anywhere." />
        </div>
        <SettingsChip>Storefront</SettingsChip>
        <div className="w-88">
          <CopySnippet label="command" value="npm start" />
        </div>
        <CopyButton label="address" value="https://example.com/" />
        <CopyIconButton label="Copy address" text={() => 'https://example.com/'} />
      </Specimen>
      <Specimen name="SettingsStatGrid, SettingsStatTile">
        <div className="w-150">
          <SettingsCard>
            <SettingsStatGrid>
              <SettingsStatTile label="Total tokens" value="24.3M" hint="22.1M in · 2.2M out" />
              <SettingsStatTile label="API requests" value="2,452" />
              <SettingsStatTile label="Notifications" value={<Bell />} />
            </SettingsStatGrid>
          </SettingsCard>
        </div>
      </Specimen>
    </Chapter>
  )
}
