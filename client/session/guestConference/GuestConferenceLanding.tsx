import { type ReactNode, useEffect, useRef, useState } from "react";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { ChevronLeftGlyph, ChevronRightGlyph, GlobeGlyph, MonitorGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { DownloadCards } from "../signIn/page/DownloadCards.tsx";
import { OperatorFooter } from "../signIn/page/OperatorFooter.tsx";
import { SignInPage } from "../signIn/page/SignInLayout.tsx";
import { ConferenceInvitation } from "./ConferenceInvitation.tsx";
import { conferenceLink } from "./conferenceLink.ts";
import { clearPendingConference } from "./pendingConference.ts";
import "./GuestConferenceLanding.css";

interface GuestConferenceLandingProps {
  signInInProgress: boolean;
  /** The sign-in card's content. */
  children: ReactNode;
}

/** Where a conference link leads someone who is not signed in: the meeting, and beside it the ways into it. */
export function GuestConferenceLanding({ signInInProgress, children }: GuestConferenceLandingProps) {
  const app = useApp();
  const { conferenceLanding: conference, conferenceLandingError: error } = useSlice(conferenceLink, (link) => link);
  const busy = useSlice(statusLine, (line) => line.busy);
  const [route, setRoute] = useState<"open" | "browser" | "returned">("open");
  const offersChoice = !isDesktop();
  const showsCard = signInInProgress || (conference !== null && (!offersChoice || route === "browser"));

  // On a narrow screen the card stands below the meeting.
  const card = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (route === "browser") card.current?.scrollIntoView({ block: "center" });
  }, [route]);

  function chooseBrowser() {
    setRoute("browser");
    app.do.conferenceLink.continueConferenceInBrowser();
  }

  return (
    <SignInPage
      headerEnd={<span className="guestLandingLabel">Видеоконференции</span>}
      onLeave={clearPendingConference}
      footer={
        <>
          <span>Личные и рабочие встречи в Велмо</span>
          <OperatorFooter />
        </>
      }
    >
      <div className="guestLanding">
        <ConferenceInvitation conference={conference} error={error} />
        <section className="guestEntry" aria-label="Вход в конференцию">
          <div ref={card} className="signInCard">
            {showsCard ? (
              <>
                <div className="guestEntryBar">
                  {offersChoice && !signInInProgress && (
                    <TextButton disabled={busy} onClick={() => setRoute("returned")}>
                      <ChevronLeftGlyph size="small" />
                      Способы входа
                    </TextButton>
                  )}
                  <span>{offersChoice ? "Вход в браузере" : "Вход в Велмо Мессенджер"}</span>
                </div>
                {children}
              </>
            ) : (
              <EntryChoices
                state={error ? "failed" : conference ? "ready" : "loading"}
                offered={offersChoice}
                returned={route === "returned"}
                onBrowser={chooseBrowser}
              />
            )}
          </div>
          <DownloadCards title="Нужно установить приложение?" />
        </section>
      </div>
    </SignInPage>
  );
}

interface EntryChoicesProps {
  state: "loading" | "ready" | "failed";
  offered: boolean;
  /** The user has come back from the browser's way, and the focus returns to its button. */
  returned: boolean;
  onBrowser(): void;
}

const HINTS = {
  loading: "Варианты входа появятся после загрузки.",
  ready: "Выберите, где открыть конференцию:",
  failed: "Попросите организатора отправить актуальную ссылку.",
};

function EntryChoices({ state, offered, returned, onBrowser }: EntryChoicesProps) {
  const app = useApp();
  const [appTried, setAppTried] = useState(false);
  const ready = state === "ready";
  const arrow = <ChevronRightGlyph size="small" />;

  function openApp() {
    setAppTried(true);
    app.do.conferenceLink.openConferenceInDesktopApp();
  }

  return (
    <div className="guestChoices">
      <h2>{state === "failed" ? "Проверьте приглашение" : "Присоединиться к встрече"}</h2>
      <p>{HINTS[state]}</p>
      {offered && state !== "loading" && (
        <ListRow
          icon={MonitorGlyph}
          title="Открыть приложение"
          subtitle="В установленном Велмо Мессенджер"
          end={arrow}
          onClick={openApp}
        />
      )}
      {ready && (
        <ListRow
          icon={GlobeGlyph}
          title="Войти в веб-версии"
          subtitle="В этом браузере, без установки"
          end={arrow}
          autoFocus={returned}
          onClick={onBrowser}
        />
      )}
      {appTried && (
        <Banner>
          Приложение не открылось?{" "}
          {ready ? "Вы можете войти в веб-версии." : "Установите Велмо Мессенджер и попробуйте снова."}
        </Banner>
      )}
      {ready && <small>Для входа в браузере подтвердите номер телефона.</small>}
      {state === "failed" && !offered && (
        <TextButton onClick={app.do.conferenceLink.forgetConferenceLink}>Вернуться к входу</TextButton>
      )}
    </div>
  );
}
