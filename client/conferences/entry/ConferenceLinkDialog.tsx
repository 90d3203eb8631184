import { useId, useState } from "react";
import { ChevronRightGlyph, GlobeGlyph, MonitorGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { conferenceLink } from "../../session/guestConference/conferenceLink.ts";
import "./entry.css";

/** For somebody who is signed in and has followed a link in a browser: here, or in the installed app. */
export function ConferenceLinkDialog({ onClose }: { onClose(): void }) {
  const app = useApp();
  const hintId = useId();
  const { conferenceLanding: conference, conferenceLandingError: error } = useSlice(conferenceLink, (link) => link);
  const [appTried, setAppTried] = useState(false);
  const { openConferenceInDesktopApp, continueConferenceInBrowser } = app.do.conferenceLink;
  const description = conference?.description?.trim();
  const arrow = <ChevronRightGlyph size="small" />;

  function openApp() {
    setAppTried(true);
    openConferenceInDesktopApp();
  }

  return (
    <Dialog
      className="linkDialog"
      title={
        <>
          <small>
            <VideoCameraGlyph size="small" />
            Приглашение в конференцию
          </small>
          {error ? "Ссылка недоступна" : conference?.title || "Конференция"}
        </>
      }
      closeLabel="Закрыть приглашение"
      onClose={onClose}
    >
      {error ? (
        <Banner variant="danger">{error}</Banner>
      ) : (
        <>
          {description && <p>{description}</p>}
          <p id={hintId}>Выберите, где открыть конференцию:</p>
          <ListRow
            icon={MonitorGlyph}
            title="Открыть приложение"
            subtitle="В установленном Велмо Мессенджер"
            end={arrow}
            data-autofocus
            aria-describedby={hintId}
            onClick={openApp}
          />
          <ListRow
            icon={GlobeGlyph}
            title="Войти в веб-версии"
            subtitle="В этом браузере, без установки"
            end={arrow}
            aria-describedby={hintId}
            onClick={continueConferenceInBrowser}
          />
          {appTried && <Banner>Приложение не открылось? Вы можете войти в веб-версии.</Banner>}
        </>
      )}
    </Dialog>
  );
}
