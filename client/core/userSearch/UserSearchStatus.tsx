import { Button } from "../../look/controls/Button.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import "./UserSearchStatus.css";
import type { UserSearch } from "./useUserSearch.ts";

export function UserSearchStatus({ loading, error, retry }: Pick<UserSearch, "loading" | "error" | "retry">) {
  if (loading) {
    return (
      <div className="userSearchStatus" role="status">
        <Spinner />
        Ищем пользователей Велмо…
      </div>
    );
  }
  if (!error) return null;
  return (
    <div className="userSearchStatus userSearchStatus-failed" role="alert">
      {error}
      <Button size="small" onClick={retry}>
        Повторить поиск
      </Button>
    </div>
  );
}
