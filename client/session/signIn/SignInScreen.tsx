import { useEffect } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import { conferenceLink } from "../guestConference/conferenceLink.ts";
import { GuestConferenceLanding } from "../guestConference/GuestConferenceLanding.tsx";
import { sessionState } from "../sessionState.ts";
import { DownloadCards } from "./page/DownloadCards.tsx";
import { OperatorFooter } from "./page/OperatorFooter.tsx";
import { SignInLayout } from "./page/SignInLayout.tsx";
import { keepSentCode } from "./sentCode.ts";
import { SignInCard } from "./SignInCard.tsx";
import { signInHandlers } from "./signInHandlers.ts";

export function SignInScreen() {
  const step = useSlice(sessionState, ({ authStep }) => (authStep === "signed-in" ? "phone" : authStep));
  const signIn = useApp().resource(signInHandlers);
  useEffect(() => {
    signIn.returnToSentCode();
    // Whoever has come in, in whatever way, leaves no number behind.
    return () => keepSentCode(null);
  }, [signIn]);
  const conferenceToken = useSlice(conferenceLink, (link) => link.pendingConferenceToken);

  if (conferenceToken) {
    return (
      <GuestConferenceLanding key={conferenceToken} signInInProgress={step !== "phone"}>
        <SignInCard step={step} inLanding />
      </GuestConferenceLanding>
    );
  }
  return (
    <SignInLayout
      step={step}
      downloads={
        <DownloadCards title="Велмо на ваших устройствах" hint="Установите приложение для телефона или компьютера." />
      }
      footer={<OperatorFooter />}
    >
      <SignInCard step={step} />
    </SignInLayout>
  );
}
