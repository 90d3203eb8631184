import { type ReactNode } from "react";
import { lazyView } from "../frame/layout/lazyView.tsx";
import { useSlice } from "../runtime/context.ts";
import { AuthBootstrapScreen } from "./gates/AuthBootstrapScreen.tsx";
import { sessionState } from "./sessionState.ts";
import { termsState } from "./terms/termsState.ts";

const TermsGate = lazyView(
  async () => (await import("./terms/TermsGate.tsx")).TermsGate,
  <div className="gate canvas" />,
);
const SignInCompletionPanel = lazyView(
  async () => (await import("./gates/SignInCompletionPanel.tsx")).SignInCompletionPanel,
  <div className="gate canvas" />,
);
const SignInScreen = lazyView(
  async () => (await import("./signIn/SignInScreen.tsx")).SignInScreen,
  <div className="gate canvas" />,
);

/** Shows its children only to someone who is signed in and has accepted the terms. */
export function SessionGates({ children }: { children: ReactNode }) {
  const checking = useSlice(sessionState, (state) => state.sessionCheckState === "checking");
  const completion = useSlice(sessionState, (state) => state.signInCompletion);
  const hasSession = useSlice(sessionState, (state) => state.session !== null);
  const signedIn = useSlice(sessionState, (state) => state.session !== null && state.authStep === "signed-in");
  const termsAccepted = useSlice(termsState, (state) => state.termsPolicy?.terms_accepted === true);
  const termsOpen = hasSession && !termsAccepted;

  if (checking) return <AuthBootstrapScreen />;
  if (completion && !(completion.awaitsTerms && termsOpen)) return <SignInCompletionPanel completion={completion} />;
  if (signedIn && !termsOpen) return children;
  return termsOpen ? <TermsGate /> : <SignInScreen />;
}
